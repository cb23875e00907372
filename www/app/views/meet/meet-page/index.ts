import type { JSView } from '../../../core/view/view.ts';
import { MEET_MODEL } from '../../../meet/channel-meets/index.ts';
import { showServicePage } from '../service/index.ts';
import { showConferencingPage } from './conferencing.ts';

/**
 * The screen of the active meet. It lives as long as the main view, which may be there before the deployment has told
 * its kind of meets: so it is drawn when the model first has news.
 */
export function viewzebmeet(view: JSView): void {
  view.handleMessage((message) => {
    if (message.name !== MEET_MODEL.CHANGE && message.name !== 'display') return;
    if (MEET_MODEL.meetType() === MEET_MODEL.DAVAVA_MEET) showServicePage(view);
    else showConferencingPage(view);
    view.onMessage(message);
  });
}
