import { slots } from '../../../core/slots.ts';
import type { JSView } from '../../../core/view/view.ts';
import { openCallScreen } from '../in-call/view.ts';
import type { Handlers } from '../parts/messages.ts';
import { rememberPlace } from './place.ts';
import { PhoneWindow } from './window.ts';

/** The call screen of a client that is a phone only. Without a floater, the main window does everything. */
export function viewinCallTO(view: JSView): void {
  openCallScreen(view, (screen): Handlers => {
    const floater = slots.FLOATER;
    if (!floater) return {};
    const window = new PhoneWindow(floater);
    const remember = () => void rememberPlace();
    return {
      callUiEvent(event) {
        window.take(event);
        floater.sendButtonStates();
      },
      endCallFromFloaterTO: screen.controls.actions.end,
      floaterExpandEvent: () => window.fitCalls(),
      showDravixTOClicked: () => window.handleShowDravixEvent(),
      showMainAppForUserTOMode: () => window.comeForward(),
      'to-on-notification-click': () => window.onNoticeClick(),
      'to-inbound-call-destination': (message) => floater.toAnswerDestinations(message),
      resize: remember,
      modeChanged: remember,
    };
  });
}
