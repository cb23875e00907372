import { build } from '../../../core/build.ts';
import { createDiv } from '../../../core/dom/elements.ts';
import { handleEvent } from '../../../core/dom/events.ts';
import { draw } from '../../../core/draw.ts';
import { Locale } from '../../../core/locale.ts';
import { nullFunc } from '../../../core/namespace.ts';
import { PUSH_HANDLER } from '../../../cloud/push/index.ts';
import { SETTINGS } from '../../../server/settings/index.ts';
import { isCallthroughDestination } from '../../../server/user/numbers/callthrough.ts';
import type { Destination } from '../../../server/user/numbers/destination-record.ts';
import { Toggle } from '../../../widgets/toggle.ts';
import { WALKTHROUGHS } from '../../walkthroughs/registry.ts';
import { infoButton } from '../builder/row-list.ts';
import { isOn } from '../../../core/settings/lookup.ts';
import { addCheckbox } from '../pages/frame.ts';

const SEEN = 'seenWalkthrough.callthrough';
const NOTIFY = 'notify.fmc';

/** The part of the number editor in which a number becomes the one that this phone calls through. */
export class CallThroughSection {
  readonly wasChosen: boolean;
  private readonly element: HTMLElement;
  private readonly box: HTMLInputElement;
  private readonly notices: HTMLElement;
  private readonly notify: Toggle;

  constructor(container: HTMLElement, record: Destination) {
    const { Callthrough, Notifications } = Locale.S;
    this.wasChosen = isCallthroughDestination(record);
    this.element = createDiv(container);
    // The section is hidden at first. A choice that the page has never shown stays as it is.
    this.element.hidden = true;
    const line = createDiv(this.element, 'settings-with-info');
    this.box = addCheckbox(line, Callthrough, this.wasChosen);
    this.box.disabled = SETTINGS.getAdminSettings().enableCallThrough !== undefined;
    draw(line, infoButton(explain));

    const label = `${Callthrough} ${Notifications}`;
    this.notices = createDiv(this.element, 'settings-with-info', label);
    this.notify = new Toggle(this.notices, null, 'settings-toggle', '', '', { checked: isOn(NOTIFY, true) });
    this.notify.outer.ariaLabel = label;
    handleEvent(this.box, 'change', () => {
      if (this.box.checked && !SETTINGS.get(SEEN)) explain();
      this.notify.setCheck(this.box.checked);
      this.offer(true);
    });
  }

  get isChosen(): boolean {
    return this.box.checked;
  }

  offer(isOffered: boolean): void {
    if (!isOffered && !this.element.hidden) this.box.checked = false;
    this.element.hidden = !isOffered;
    this.notices.hidden = !build.ios || !this.box.checked;
  }

  saveNotices(): void {
    if (!build.ios || this.notify.checked === isOn(NOTIFY, true)) return;
    SETTINGS.set(NOTIFY, this.notify.checked);
    void PUSH_HANDLER.sendTokenWithType('APN', true);
  }
}

function explain(): void {
  WALKTHROUGHS.show('callthrough')
    ?.dismissed()
    .then(() => SETTINGS.set(SEEN, true), nullFunc);
}
