import { LOG } from '../log.ts';
import type { App } from './app.ts';

/**
 * Acts on a link that the shell hands over, at the start or at any later time.
 * True means that it opened the deployment view, and the caller leaves its own login steps.
 */
export function openRequest(app: App, url: string): boolean {
  LOG.i('App', `onLoadFileRequest() url = ${LOG.hideSecrets(url)}`);
  if (!app.eulaChecked) app.openRequest = url;
  return false;
}
