import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StatusHandler } from '../../server/socket/codes.ts';
import { Device } from '../../server/settings/device.fixture.ts';

// Loaded before the time of a test runs.
import './login-attempt.ts';

/** How the server answers the logins in turn; after the last, it is silent. */
type Reply = 'taken' | 'refused' | 'no connection' | 'silent';

let replies: Reply[];
/** When the server was asked, in seconds, and for what. */
let asked: [string, number][];
let attempt: (typeof import('./login-attempt.ts'))['attemptLogin'];
let outcomes: string[];
/** Loses the link of the last login. */
let loseLink: () => void;
let resets: number;

async function start(platform: 'browser' | 'android', ...answers: Reply[]): Promise<void> {
  const { kivo } = await new Device().start(platform);
  const { COMMS } = await import('../../server/http/index.ts');
  const { SERVICES } = await import('../../server/services/index.ts');
  const { WSP } = await import('../../server/socket/index.ts');
  ({ attemptLogin: attempt } = await import('./login-attempt.ts'));
  vi.useFakeTimers();
  const begin = Date.now();
  const note = (what: string) => asked.push([what, (Date.now() - begin) / 1000]);
  const statuses = { taken: WSP.WSP_Success, refused: WSP.WSP_LoginFailed, 'no connection': -2 } as const;
  Object.assign(WSP, {
    async login(user: string, _password: string, _onMessage: unknown, onStatus: StatusHandler) {
      note(user);
      loseLink = () => onStatus(WSP.WSP_ConnectionRetrying);
      const reply = replies.shift() ?? 'silent';
      if (reply !== 'silent') onStatus(statuses[reply], reply === 'refused' ? 'AUTHENTICATION_FAILED' : '');
    },
    reset: () => resets++,
  });
  Object.assign(COMMS, { setServer() {} });
  Object.assign(SERVICES, { getDestinations: async () => note('request') });
  Object.assign(kivo.app, { loginSuccess: false });
  replies = answers;
}

beforeEach(() => {
  [asked, outcomes, resets] = [[], [], 0];
});
afterEach(() => void vi.useRealTimers());

const logIn = (user = 'ann') =>
  void attempt(
    { server: 'uc.test', user, password: 'pw1' },
    {
      goOn: async () => void outcomes.push(`${user} is in`),
      onRefused: () => outcomes.push('refused'),
      onUnreachable: (failure) => outcomes.push(`unreachable: ${failure}`),
      onFailed: () => outcomes.push('failed'),
    },
  );

const none: Reply = 'no connection';

test.each<[string, 'browser' | 'android', Reply[], [string, number][], string[]]>([
  [
    'comes late',
    'android',
    [none, none, none, none, 'taken'],
    [0, 5, 15, 35, 75].map((time) => ['ann', time]),
    ['ann is in'],
  ],
  [
    'does not come',
    'android',
    [none, none, none, none, none],
    [0, 5, 15, 35, 75].map((time) => ['ann', time]),
    ['unreachable: Error: There is no connection to the server'],
  ],
  [
    'refuses at first what its requests take',
    'android',
    ['refused', 'taken'],
    [
      ['ann', 0],
      ['request', 0],
      ['ann', 5],
    ],
    ['ann is in'],
  ],
  [
    'goes on refusing what its requests take',
    'android',
    ['refused', 'refused', 'refused', 'refused', 'refused'],
    [0, 5, 15, 35, 75].flatMap((time) => ['ann', 'request'].map((what): [string, number] => [what, time])),
    ['unreachable: Error: There is no connection to the server'],
  ],
  ['refuses a browser', 'browser', ['refused', 'taken'], [['ann', 0]], ['refused']],
  [
    'is silent for once',
    'android',
    ['silent', 'taken'],
    [
      ['ann', 0],
      ['ann', 35],
    ],
    ['ann is in'],
  ],
])('a server that %s', async (_, platform, answers, attempts, expected) => {
  await start(platform, ...answers);
  logIn();
  await vi.advanceTimersByTimeAsync(300_000);
  expect(asked).toEqual(attempts);
  expect(outcomes).toEqual(expected);
});

test('a newer login ends the one before, whatever that was waiting for', async () => {
  await start('android', none, 'taken', 'taken');
  logIn('ann');
  await vi.advanceTimersByTimeAsync(1000);
  // Carla's login hasn't asked the server yet.
  logIn('carla');
  logIn('bob');
  await vi.advanceTimersByTimeAsync(300_000);
  expect(asked).toEqual([
    ['ann', 0],
    ['bob', 1],
  ]);
  expect(outcomes).toEqual(['bob is in']);
});

test('a link that is lost after the server has taken the login is left to the start', async () => {
  await start('browser', none, 'taken');
  logIn();
  await vi.advanceTimersByTimeAsync(5000);
  expect([outcomes, resets]).toEqual([['ann is in'], 1]);
  loseLink();
  expect(resets).toBe(1);
});
