import { build } from '../../core/build.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { pause } from '../../core/utils/waiting.ts';
import { neighbours } from '../../neighbours.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { settings } from '../../core/settings/tree.ts';
import { user } from '../../server/user/state.ts';
import { choiceListDialog } from '../../widgets/dialogs.ts';

/** In ms: what the user came for goes first. */
const DELAY_IN_BROWSER = 100;
const DELAY = 2500;

let isDone = false;

/** A client whose configuration has lost its address finds it again by the user's account. Once. */
export async function verifyDeployment(): Promise<void> {
  const { SELF_DEPLOYMENT } = neighbours;
  if (isDone || !user.destinations?.length || !SELF_DEPLOYMENT) return;
  isDone = true;
  if (settings.configRequestUrl) return;
  LOG.i('Main', 'The deployment data are missing: self-deployment recovers them');
  await pause(build.browser ? DELAY_IN_BROWSER : DELAY);
  if (build.browser) return SELF_DEPLOYMENT.selfDeployBrowser();
  const { zamServer, zamUsername, zamPassword } = SETTINGS;
  const credentials = { host: zamServer(), username: zamUsername(), password: zamPassword() };
  try {
    const { deployTarget, credentials: accepted } = await SELF_DEPLOYMENT.importUser(credentials);
    deploy(deployTarget, accepted);
  } catch (failure) {
    onImportFailure(failure as ImportFailure);
  }
}

interface ImportFailure {
  code?: unknown;
  credentials?: object;
  deployments?: { label: string }[];
}

/** There are several lines, and only the user knows which one is theirs. */
function onImportFailure(failure: ImportFailure): void {
  const { code, credentials, deployments } = failure;
  LOG.w('Main', `The user's deployment was not found: ${withoutPassword(failure)}`);
  if (code !== neighbours.SELF_DEPLOYMENT?.ERROR.DEPLOYMENT_MISMATCH || !credentials || !deployments) return;
  const choose = (index: number) => {
    const chosen = deployments[index];
    if (chosen) deploy(chosen, credentials);
    else LOG.i('Main', 'No deployment was chosen');
  };
  new choiceListDialog(Locale.S.ImportAccount, deployments, choose, ({ label }) => label);
}

function deploy(deployment: object, credentials: object): void {
  neighbours.SELF_DEPLOYMENT?.selfDeploy(
    deployment,
    credentials,
    ({ config }) => void SETTINGS.applyConfig(config),
    (failure) => LOG.e('Main', `Self-deployment failed: ${withoutPassword(failure)}`),
  );
}

function withoutPassword(failure: object): string {
  return JSON.stringify(failure, (key, value) => (key === 'password' ? '****' : value));
}
