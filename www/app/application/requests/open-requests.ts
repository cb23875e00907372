import { facts } from '../../core/facts.ts';
import { openPlace } from './open-links.ts';
import { WZAUTHMODEL } from '../../deploy/cloud-sign-in/index.ts';
import { hostOf } from '../../deploy/config/xhr.ts';
import { DEPLOYU } from '../../deploy/deployu.ts';
import type { DeployLink } from '../../deploy/links.ts';
import { DAVAVA } from '../../meet/channels/index.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { settings } from '../../core/settings/tree.ts';
import { InfoDialog } from '../../widgets/dialogs/dialogs.ts';
import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { format, reportException } from '../../core/namespace.ts';
import { slots } from '../../core/slots.ts';
import { ViewUtils } from '../../core/view/view-utils.ts';
import { App } from '../app.ts';
import { handleCallTo, readCallTo } from './call-to.ts';
import { PSP } from '../../softphone/index.ts';
import { MEET_MODEL } from '../../meet/channel-meets/index.ts';

/**
 * Acts on a link that the shell hands over, at the start or at any later time.
 * True means that it opened the deployment view, and the caller leaves its own login steps.
 */
export function openRequest(app: App, url: string): boolean {
  LOG.i('App', `onLoadFileRequest() url = ${linkForLog(url)}`);
  if (url === 'call' && build.android) slots.ANDROID_PLUGIN?.setProximityMonitoring(true);
  try {
    return act(app, url);
  } catch (error) {
    LOG.e('App', `Error while handling request to open ${linkForLog(url)} : ${error}`);
    return false;
  }
}

/** Of a call link only its kind: a PIN may follow the number. */
export const linkForLog = (url: string): string =>
  /^(callto:|tel:|dravix:\/\/call\?)/.exec(url)?.[0] ?? LOG.hideSecrets(url);

function act(app: App, url: string): boolean {
  if (url.includes('//?code=')) WZAUTHMODEL.parseAuthCode(url).catch(reportException);
  if (url === '-q' && build.win10) {
    LOG.i('App', 'onLoadFileRequest() quitting the client from command line or JumpList');
    slots.PLATFORM_PLUGIN?.exitApp();
    app.hasStartRequest = true;
    return false;
  }
  const callTo = readCallTo(url);
  // A desktop's direct call says itself whether the window comes forward.
  if (!((build.win10 || build.osx) && callTo?.direct)) slots.PLATFORM_PLUGIN?.foregroundApp();
  const link = DEPLOYU.checkDeployUrl(url);
  if (link) return onDeploymentLink(app, url, link);
  openPlace(url);
  if (!callTo) return false;
  if (facts.isTelephonyOnlyMode() && document.querySelector('.popup-outer-to-dial-error')) {
    LOG.i('App', 'TO:MOde: no further call while the last one’s error stands');
  } else {
    // Only what waits for the login is looked at again after it.
    App._startSearch = handleCallTo(callTo) ? '' : url;
  }
  return false;
}

function onDeploymentLink(app: App, url: string, link: DeployLink): boolean {
  app.hasStartRequest = true;
  if (!settings.licenseAccepted || !app.eulaChecked) {
    app.openRequest = url;
    return false;
  }
  kivo.log(`got token ${LOG.stringifyRedacted(link)}`);
  const present = SETTINGS.zamServer() || hostOf(settings.configRequestUrl ?? '');
  if (!present) return deploy(app, link);
  // Any page can hold a link, and this one would take the client away from its user's server.
  askBefore(link, present, () => deploy(app, link));
  return false;
}

let question: InfoDialog | undefined;

function askBefore(link: DeployLink, present: string, goOn: () => void): void {
  const { ConfigureThisClient, ConfigureThisClientConfirm } = Locale.S;
  const next = link.deployu || hostOf(build.settings.redirectServers[0]!);
  const text = format(ConfigureThisClientConfirm, present, next);
  // The view that the caller opens now closes dialogs.
  setTimeout(() => {
    question?.dismiss(true);
    question = new InfoDialog(ConfigureThisClient, text, (isWanted) => isWanted && goOn());
  }, 0);
}

function deploy(app: App, deployRequest: DeployLink): true {
  const message = { name: 'deployu', deployRequest, handled: false } as const;
  app.sendBroadcastMessage(message);
  if (message.handled) return true;

  LOG.d('App', `Opening deployu with token: ${LOG.stringifyRedacted(deployRequest)}`);
  if (ViewUtils.mainDiv) app.loadView('deployu', { deployRequest }, ViewUtils.mainDiv);
  else LOG.e('App', 'onLoadFileRequest() mainDiv not ready!');
  if (PSP.supported()) void PSP.shutdown(true);
  if (DAVAVA.isEnabled()) MEET_MODEL.clearMeet();
  return true;
}
