import type { JSView } from '../../../core/view/view.ts';
import { MEET_MODEL } from '../../../meet/channel-meets/index.ts';
import { showServicePage } from '../service/index.ts';
import { showConferencingPage } from './conferencing.ts';

/**
 * The screen of the active meet. It lives as long as the main view, which may exist before the kind of meets is known:
 * so it is drawn at the model's first message.
 */
export function viewzebmeet(view: JSView): void {
  view.handleMessage((message) => {
    if (message.name !== MEET_MODEL.CHANGE && message.name !== 'display') return;
    if (MEET_MODEL.meetType() === MEET_MODEL.DAVAVA_MEET) showServicePage(view);
    else showConferencingPage(view);
    view.onMessage(message);
  });
}
