import type { TextKey } from '../../../core/locale.ts';
import { IS_DESKTOP_CLIENT } from '../../../core/platform.ts';
import { METRICS } from '../../../core/view/metrics.ts';
import { USER } from '../../../server/user/index.ts';
import type { IconName } from '../../../widgets/icon.ts';
import type { ButtonName, ButtonState } from './button-states.ts';

export type ButtonsMode = 'incoming' | 'outgoing' | 'active';

export interface Look {
  label: TextKey;
  icon: IconName;
  /** What differs while the button is down. */
  pressed?: { label?: TextKey; icon: IconName };
  /** "incall-" and the button's name when left out. */
  className?: string;
}

export const looks: Record<ButtonName, Look> = {
  meetApp: { label: 'ScreenShare', icon: 'share-screen', className: 'incall-shareScreen' },
  adhoc: { label: 'ConferenceAdHoc', icon: 'meeting' },
  video: { label: 'Video', icon: 'video' },
  keypad: { label: 'Keypad', icon: 'keypad' },
  end: { label: 'EndCall', icon: 'hang-up' },
  hold: { label: 'Hold', icon: 'hold', pressed: { label: 'Unhold', icon: 'play' } },
  more: { label: 'More', icon: 'more' },
  mute: { label: 'Mute', icon: 'mute', pressed: { icon: 'mute-filled' } },
  conf: { label: 'Conference', icon: 'conference' },
  handoff: { label: 'Handoff', icon: 'call-forward' },
  transfer: { label: 'Transfer', icon: 'transfer' },
  speaker: { label: 'Speaker', icon: 'speaker' },
  videoSrc: { label: 'SwitchCamera', icon: 'switch-camera' },
  outboundSpeaker: { label: 'Speaker', icon: 'speaker', className: 'incall-outBoundspeaker' },
  answer: { label: 'Accept', icon: 'call-filled' },
  audiosettings: { label: 'Audio', icon: 'speaker' },
  addCall: { label: 'AddCall', icon: 'conference' },
  collapse: { label: 'Collapse', icon: 'full-screen-end' },
};

/**
 * Whether a call can be moved to any phone. One call server does that; with the others only the softphone can take it.
 */
export const handsOff = (): boolean => USER.account.pbxType === 'VORLUND_7710';

export type ButtonRow = [className: string, names: ButtonName[]];

/** Which buttons a call's screen has, and how they look and behave there. */
export interface ButtonPlan {
  rowsFor(mode: ButtonsMode | undefined, isMeetingCall: boolean): ButtonRow[];
  lookOf(name: ButtonName, mode: ButtonsMode | undefined): Look;
  /** Changes the states last of all. */
  adjust?(states: Record<ButtonName, ButtonState>): void;
  /** What a press does besides, or for buttons that only this screen has. */
  onPress?: Partial<Record<ButtonName, (button: HTMLElement) => void>>;
  /** The phones to answer on show as soon as the pointer is on the button. */
  offersPhonesOnHover?: boolean;
  /** A call that was just put on hold can be fetched back at once. */
  retrievesAtOnce?: boolean;
}

export const usualButtons: ButtonPlan = {
  rowsFor: (mode, isMeetingCall) => Object.entries(rowsFor(mode, isMeetingCall)),
  lookOf: lookDuring,
};

/** The look of a button. While a call rings here, End says "Decline": nobody ends a call that they haven't taken. */
export function lookDuring(name: ButtonName, mode: ButtonsMode | undefined): Look {
  return name === 'end' && mode === 'incoming' ? { ...looks.end, label: 'Decline' } : looks[name];
}

/** The look of the End button where it can only silence the ringing. */
export const silencing: Look = { label: 'Mute', icon: 'speaker-off' };

/** The rows of buttons by their classes. */
function rowsFor(mode: ButtonsMode | undefined, isMeetingCall: boolean): Record<string, ButtonName[]> {
  if (mode === 'incoming') return { 'incall-two-button-row': ['end', 'answer'] };
  if (METRICS.STATIC_LAYOUT) {
    if (mode !== 'active') return { 'incall-one-button-row-decline': ['end'] };
    return { 'incall-buttons': [...firstButton(isMeetingCall), 'keypad', 'end', 'hold', 'more'] };
  }
  if (!mode) return { 'incall-one-button-row': ['end'] };
  if (mode === 'outgoing') return { 'incall-buttons-bottom': ['outboundSpeaker', 'end'] };
  return { 'incall-buttons-top': ['mute', 'hold', 'more'], 'incall-buttons-bottom': ['keypad', 'end'] };
}

function firstButton(isMeetingCall: boolean): ButtonName[] {
  if (USER.isMeetingAppActivated()) return isMeetingCall ? [] : ['meetApp'];
  return USER.isAdhocConfEnabled() && !isMeetingCall ? ['adhoc'] : ['video'];
}

/** The buttons for which there is no room in the rows, and which lie behind "More". */
export function moreFor(buttons: readonly ButtonName[]): ButtonName[] {
  const hasRoom = !METRICS.STATIC_LAYOUT || buttons.includes('meetApp') || buttons.includes('adhoc');
  const names: (ButtonName | false)[] = [
    hasRoom && 'video',
    'conf',
    (handsOff() || METRICS.STATIC_LAYOUT) && 'handoff',
    'transfer',
    !IS_DESKTOP_CLIENT && 'speaker',
    !IS_DESKTOP_CLIENT && 'videoSrc',
  ];
  return names.filter((name) => name !== false);
}
