import { ce } from '../../../core/dom/elements.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { slots } from '../../../core/slots.ts';
import { isLinkLost } from '../../../server/socket/lost-link.ts';
import { icon } from '../../../widgets/icon.ts';
import { knownNetwork, reasonFor } from '../../main/connection-banner.ts';

/** Says on the call's screen and in the floater that the server is gone. */
export class ConnectionNotice {
  private isShown = false;
  private readonly element: HTMLElement;

  constructor(element: HTMLElement) {
    this.element = element;
  }

  ConnectionUpdate(): void {
    if (this.isShown === isLinkLost()) return;
    this.isShown = isLinkLost();
    if (this.isShown) return kivo.getNetworkStatus(() => this.showLoss());
    this.element.hidden = true;
    slots.FLOATER?.sendNetworkState({ status: false });
  }

  /** Says that the server is gone, unless the session came back while the host was asked for the network. */
  private showLoss(): void {
    if (!this.isShown) return;
    const msg = Locale.S[reasonFor(knownNetwork())];
    slots.FLOATER?.onExpandClick();
    slots.FLOATER?.sendNetworkState({ status: true, msg });
    this.element.replaceChildren(
      ce('span', `${icon('no-network')} network-banner-icon`),
      ce('span', 'network-banner-text', msg),
    );
    this.element.hidden = false;
  }
}
