import { post } from '../core/bus.ts';
import type { DeploymentConfig } from './config/config.ts';
import type { DeployLink } from './links.ts';
import type { PageName } from './login/outcome.ts';

/** How the deployment view is opened. */
export interface DeployuInit {
  /** Log in with what is stored. */
  autoLogin?: boolean;
  /** The server is away: the app opens with what the device holds, and asks for nothing. */
  startsOffline?: boolean;
  /** The stored credentials were refused. */
  authFailed?: boolean;
  /** From the settings, to log in with others. */
  changeCredentials?: boolean;
  /** A link has opened it. */
  deployRequest?: DeployLink;
  /** What the link leads to. The user has read whose it is, and wants it. */
  chosen?: DeploymentConfig;
}

/** What a deployment's steps read from the open view. */
interface DeployuControls {
  AUTH_CODE: { getInputValue(): string };
  PASSWORD: { getPasswordInputValue(): string };
  DIAGNOSTICS: { getDiagnosticsCommentInputValue(): string };
}

/** Set by the view that is open. */
export const viewState = {
  init: {} as DeployuInit,
  controls: undefined as DeployuControls | undefined,
  /** Runs the action once no page moves. */
  afterTurning: (action: () => void): void => action(),
  /** Each page's place in the pager. */
  pages: {} as Partial<Record<PageName, number>>,
};

/** The pages' fields. */
export type ControlName =
  | 'authCodeValue'
  | 'pinCodeValue'
  | 'passwordUser'
  | 'passwordValue'
  | 'manualLoginServer'
  | 'manualLoginUser'
  | 'manualLoginPassword';

/** What else comes and goes on the pages. */
export type OptionalName = 'importButton' | 'spinnerCancel' | 'spinnerRetry' | 'spinnerTrouble';

/** Whom the password page is about, and whether a password is all that is missing. */
export interface ShownAccount {
  server: string;
  user: string;
  needsPassword: boolean;
}

/** What the steps ask of the view, which does it after the current work and in the order in which it was asked. */
export type ViewRequest =
  | { message: 'setPagerPage'; page: number; noTransition: boolean }
  | { message: 'setFocus'; controlName: ControlName }
  | { message: 'updateControlValue'; controlName: ControlName; value: string }
  | { message: 'setControlVisibility'; controlName: ControlName | OptionalName; visible: boolean }
  | ({ message: 'showAccount' } & ShownAccount)
  | { message: 'simpleDeployment' }
  | { message: 'showErrorPage'; errorMessage?: string };

export const VIEW_REQUEST = 'updateDeployuView' as const;

export function askView(request: ViewRequest): void {
  post(VIEW_REQUEST, request);
}

/** Runs the action once the page that was last asked for stands. */
export function onPage(action: () => void): void {
  setTimeout(() => viewState.afterTurning(action), 0);
}

/** Shows a page, or the first one if the view lacks it. */
export function showPage(name: PageName, noTransition = false): void {
  const { pages } = viewState;
  askView({ message: 'setPagerPage', page: pages[name] ?? pages.AUTH_CODE ?? 0, noTransition });
}
