import { expect, test } from 'vitest';
import { controlsFor, type ControlFacts } from './controls.ts';
import { processIdIn, shareQuery } from './share-address.ts';

const idle: ControlFacts = {
  isDesktop: true,
  isLeader: false,
  isGuest: false,
  isShareReady: true,
  isJoinReady: true,
  meetCall: 'none',
  isBusy: false,
  sendsToVoicemail: false,
  allowsKeypad: true,
  allowsHandOff: true,
  showsCalls: false,
  softphone: undefined,
};
const otherCall = { isBusy: true, showsCalls: true };
const ownCall = { ...otherCall, meetCall: 'running' } as const;
const muted = { softphone: { isMuted: true, isSpeakerSwitched: false } };

// Buttons in brackets can't be pressed; those with a star are held down.
test.each<[string, Partial<ControlFacts>, string, string]>([
  ['without audio', {}, 'share (keypad) end (handoff) join', 'leave'],
  [
    'the leader, getting ready',
    { isLeader: true, isShareReady: false, isJoinReady: false },
    '(share) (keypad) end (handoff) (join)',
    'all leave',
  ],
  ['in another call', otherCall, 'share (keypad) end handoff (join)', 'leave'],
  ['a guest in another call', { ...otherCall, isGuest: true }, 'share (keypad) end handoff join', 'leave'],
  [
    'a call back is awaited',
    { meetCall: 'awaited', allowsKeypad: false },
    'share (keypad) end (handoff) join',
    'leave call',
  ],
  ['on the desk phone', { ...ownCall, isLeader: true }, 'share keypad end (handoff)', 'all leave call'],
  [
    'a phone in another call',
    { ...otherCall, ...muted, isDesktop: false },
    '(mute) (speaker) end (join) more',
    'leave',
  ],
  [
    'a phone in the meet’s call',
    { ...ownCall, ...muted, isDesktop: false },
    'mute* speaker end keypad handoff',
    'leave call',
  ],
])('the buttons: %s', (_, facts, buttons, ways) => {
  const { row, allowed, active, endings } = controlsFor({ ...idle, ...facts });
  expect(row.map((key) => (allowed[key] ? key : `(${key})`) + (active[key] ? '*' : '')).join(' ')).toBe(
    buttons,
  );
  expect(endings.join(' ')).toBe(ways);
});

test.each([
  [undefined, '4443'],
  ['', '443'],
  ['8000', '8000'],
])(
  'with the port %j from the frame, the sharing app gets %s, and values that add nothing',
  (port, expected) => {
    const facts = {
      address: 'https://c.test:4443/wd/1?pid=9',
      accessCode: '5&x=1',
      server: 'uc.test',
      processId: '70',
    };
    expect(shareQuery({ ...facts, port })).toBe(
      `?pid=9&hostname=c.test&port=${expected}&confId=5%26x%3D1&outerUrl=uc.test&pellicPID=70`,
    );
  },
);

test('the process id is the eighth word, unless there is none', () => {
  expect(['1 2 3 4 5 6\n7 80 9', '1 2 3 4 5 6 7 Create_Fail', '1 2'].map(processIdIn)).toEqual([
    '80',
    undefined,
    undefined,
  ]);
});
