import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { choiceListDialog } from '../../widgets/dialogs/dialogs.ts';
import { configError } from '../error-dialog.ts';
import { gotConfig } from '../login/config-login.ts';
import { statusOf } from '../login/verify-login.ts';
import { DeploymentFailure } from '../results.ts';
import { selfDeploy } from '../self/deploy.ts';
import type { Deployment } from '../self/entries.ts';
import { askView, onPage, viewState } from '../view-state.ts';
import { whatNext } from '../what-next.ts';
import type { ImportCredentials } from './credentials.ts';
import { ERROR, ImportFailure } from './failure.ts';
import { runAlone, Superseded } from './run.ts';

// What the deployment view does with what an import has found, or has failed with.

/** The credentials for the Import button and the manual login's fields. They are never stored. */
let kept: ImportCredentials | undefined;

export function getImportCredentials(): ImportCredentials | undefined {
  return kept;
}

export function setImportCredentials(credentials: ImportCredentials | undefined): void {
  kept = credentials;
}

export function offerImport(visible: boolean): void {
  askView({ message: 'setControlVisibility', controlName: 'importButton', visible });
}

/** Leads back to the page on which the person began. */
export function backToStart(): void {
  whatNext(viewState.init.changeCredentials ? 'changeCredentials' : null, true);
}

/** Has the user choose among their numbers; gives nothing when they cancel. */
export function askForDeployment(deployments: Deployment[]): Promise<Deployment | undefined> {
  return new Promise((resolve) => {
    const choose = (index: number) => resolve(deployments[index]);
    const dialog = new choiceListDialog(Locale.S.ImportAccount, deployments, choose, ({ label }) => label);
    dialog.onAutoDismiss = () => resolve(undefined);
  });
}

/** Fetches the configuration and logs in with it. */
export async function deployFound(target: Deployment, credentials: ImportCredentials): Promise<void> {
  whatNext('spinner');
  try {
    await runAlone(credentials, ({ signal }) => selfDeploy(target, credentials, gotConfig, whatNext, signal));
  } catch (failure) {
    // The configuration server's refusal is on the screen already.
    if (failure instanceof Superseded || failure instanceof DeploymentFailure) return;
    backToStart();
    tellFailure(failure, Locale.S.DeployuError, Locale.S.ConfigErrorDescr);
  }
}

/** Shows a failure, with its code if it has one. Nothing is shown after the user has cancelled. */
export function tellFailure(failure: unknown, title: string, description: string): void {
  LOG.w('deployu', `${failure}`);
  const { code, srcError }: Partial<ImportFailure> = failure instanceof ImportFailure ? failure : {};
  if (code === ERROR.USER_ABORT) return;
  onPage(() => configError(title, description, code, statusOf(srcError) || undefined));
}
