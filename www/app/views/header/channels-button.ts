import { post, type Message } from '../../core/bus.ts';
import { ce, setClass } from '../../core/dom/elements.ts';
import { handleClick } from '../../core/dom/events.ts';
import { Locale } from '../../core/locale.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { isGuestUser } from '../../server/user/rights.ts';
import { icon } from '../../widgets/icon.ts';
import { MEET_MODEL } from '../../meet/channel-meets/index.ts';

/** A guest comes for a meeting and has no menu: this leads back to the channels. The result takes each message. */
export function channelsButton(container: HTMLElement): (message: Message) => void {
  let button: HTMLElement | undefined;
  const make = () => {
    const made = ce('button', 'header-btn back-menu');
    made.ariaLabel = Locale.S.Back;
    made.append(ce('span', icon('back')));
    handleClick(made, () => post('showPage', { pageName: 'davavahome' }));
    container.prepend(made);
    return made;
  };
  const show = (shown: boolean) => {
    const isWanted =
      shown && METRICS.STATIC_LAYOUT && isGuestUser() && MEET_MODEL.meetType() === MEET_MODEL.DAVAVA_MEET;
    if (isWanted) button ??= make();
    if (button) button.hidden = !isWanted;
    setClass(container, 'with-back-menu', isWanted);
  };

  return (message) => {
    switch (message.name) {
      case 'showPage':
      case 'showSubPage':
        return show(false);
      case 'meetVisibilityChanged':
        return show(message.isVisible);
      case 'zeb-change':
        if (message.type === 'zeb-joined-meet') show(true);
        else if (message.type === 'zeb-end-meet' || message.type === 'zeb-meet-left') show(false);
    }
  };
}
