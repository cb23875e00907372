export type ControlKey = 'share' | 'keypad' | 'end' | 'handoff' | 'join' | 'mute' | 'speaker' | 'more';

export interface ControlFacts {
  isDesktop: boolean;
  isLeader: boolean;
  isGuest: boolean;
  isShareReady: boolean;
  /** Whether no way into the meet's audio is being chosen. */
  isJoinReady: boolean;
  meetCall: 'none' | 'awaited' | 'running';
  /** Whether the user is on the phone, here or on the device's own line. */
  isBusy: boolean;
  sendsToVoicemail: boolean;
  allowsKeypad: boolean;
  allowsHandOff: boolean;
  showsCalls: boolean;
  /** Set while the softphone has a call. */
  softphone: { isMuted: boolean; isSpeakerSwitched: boolean } | undefined;
}

export interface Controls {
  row: ControlKey[];
  /** The buttons behind "More". */
  more: ControlKey[];
  allowed: Record<ControlKey, boolean>;
  active: Partial<Record<ControlKey, boolean>>;
  /** What End offers. If there is only one way, End takes it. */
  endings: ('all' | 'leave' | 'call')[];
}

/** Which buttons the meeting screen has now, and which of them can be pressed. */
export function controlsFor(facts: ControlFacts): Controls {
  const { meetCall, softphone, isDesktop } = facts;
  const hasCall = meetCall !== 'none';
  const sound = hasCall ? softphone : undefined;
  const isFree = !facts.isBusy || meetCall === 'awaited';
  const row = rowFor(isDesktop, meetCall === 'running');
  return {
    row,
    more: row.includes('more') ? ['handoff', 'keypad'] : [],
    allowed: {
      share: isDesktop && facts.isShareReady,
      keypad: hasCall && facts.allowsKeypad,
      end: true,
      handoff: facts.allowsHandOff && (hasCall ? Boolean(sound) : facts.showsCalls),
      join: facts.isGuest || (facts.isJoinReady && isFree) || (hasCall && !facts.sendsToVoicemail),
      mute: Boolean(sound),
      speaker: Boolean(sound),
      more: true,
    },
    active: { mute: Boolean(sound?.isMuted), speaker: Boolean(sound?.isSpeakerSwitched) },
    endings: [
      ...(facts.isLeader ? (['all'] as const) : []),
      'leave',
      ...(hasCall ? (['call'] as const) : []),
    ],
  };
}

function rowFor(isDesktop: boolean, isInCall: boolean): ControlKey[] {
  if (isDesktop)
    return isInCall ? ['share', 'keypad', 'end', 'handoff'] : ['share', 'keypad', 'end', 'handoff', 'join'];
  return isInCall
    ? ['mute', 'speaker', 'end', 'keypad', 'handoff']
    : ['mute', 'speaker', 'end', 'join', 'more'];
}
