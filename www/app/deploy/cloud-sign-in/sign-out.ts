import { nullFunc } from '../../core/namespace.ts';
import { ce } from '../../core/dom/elements.ts';
import { pause } from '../../core/utils/waiting.ts';
import { signInServer } from './sign-in-page.ts';
import { CLIENT_ID } from './constants.ts';

/** A page that does not load must not keep the user here. */
const PATIENCE_MS = 10_000;

/** Has the platform's page forget its user, who would be signed in again there without being asked. */
export async function logoutUser(): Promise<'iframe-loaded'> {
  const frame = ce('iframe');
  frame.hidden = true;
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve));
  frame.src = `${signInServer()}logout?client_id=${CLIENT_ID}`;
  document.body.append(frame);
  await Promise.race([loaded, pause(PATIENCE_MS)]).catch(nullFunc);
  frame.remove();
  return 'iframe-loaded';
}
