import type { CallV2 } from '../../../calls/model/call.ts';
import { isRinging } from '../../../calls/ui/list/primary.ts';
import { ce, createDiv } from '../../../core/dom/elements.ts';
import { Locale } from '../../../core/locale.ts';
import type { Destination } from '../../../server/user/numbers/destination-record.ts';
import { USER } from '../../../server/user/index.ts';
import { icon } from '../../../widgets/icon.ts';
import type { PopupItem } from '../../../widgets/menus/popup-row.ts';

export function deviceLabelOf(call: CallV2): string {
  if (call.pspCall) return USER.activeSipPhoneDest?.label ?? '';
  const [phone, ...others] = call.getActiveDestinations();
  return (others.length === 0 && phone?.label) || Locale.S.AnotherDevice;
}

/** "Ringing on Desk" */
export function deviceText(label: string, rings: boolean): string {
  return `${rings ? Locale.S.RingingOn : Locale.S.CallOn}${label}`;
}

/** Says on which of the user's phones a call is, unless it is here. */
export class DeviceLine {
  private readonly box: HTMLElement;
  private readonly line: HTMLElement;

  constructor(container: HTMLElement) {
    this.box = createDiv(container, 'device-box');
    ce('span', icon('desk-phone'), '', this.box);
    this.line = ce('span', 'device-line', '', this.box);
    this.show(undefined);
  }

  show(call: CallV2 | undefined): void {
    this.box.hidden = !call || Boolean(call.pspCall);
    this.line.textContent = call ? deviceText(deviceLabelOf(call), isRinging(call)) : '';
  }
}

/** One of the phones to answer on, as a row of a pop-up list. */
export function answerItem(phone: Destination, func: () => void): PopupItem {
  const { label = '', number = '', clSoftphoneActive } = phone;
  return {
    label: number ? `${label} (${number})` : label,
    icon: clSoftphoneActive ? 'headset' : 'desk-phone',
    width: Math.min(280, Math.max(240, 10 * (label.length + number.length + 5))),
    closeOnSelect: true,
    func,
  };
}
