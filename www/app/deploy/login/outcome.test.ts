import { expect, test } from 'vitest';
import { decide, type Outcome } from './outcome.ts';

const rejected = (reason: number, httpCode = 200): Outcome => ({ code: 0, reason, httpCode });
const checked = (reason: number): Outcome => ({ code: 7, reason, httpCode: 408 });

test.each<[string, Outcome, object]>([
  ['a PIN is asked for', rejected(16), { page: 'PIN' }],
  ['a wrong PIN', rejected(17), { page: 'PIN', text: 'WrongPin', error: { number: 17, status: 200 } }],
  [
    'no server has answered',
    rejected(20, 502),
    { page: 'AUTH_CODE', text: 'DeployuErrorDeployuHost', error: { number: 20, status: 0 } },
  ],
  [
    'an unknown reason',
    rejected(99, 500),
    { page: 'AUTH_CODE', text: 'DeployuErrorSubject', error: { number: 99, status: 500 } },
  ],
  ['no reason has no number', rejected(0), { page: 'AUTH_CODE', text: 'DeployuErrorSubject' }],
  ['a broken configuration', { code: 5 }, { page: 'AUTH_CODE', text: 'DeployDeploymentAuthFailed' }],
  ['a cancelled request', { code: 6, reason: 3 }, { page: 'AUTH_CODE', text: 'DeployUnknownError' }],
  ['a request that runs already', { code: 1 }, { page: 'AUTH_CODE' }],
  [
    'the service server is late',
    checked(31),
    { page: 'AUTH_CODE', text: 'ZamErrorConnectionTimeout', error: { number: 31, status: 408 } },
  ],
  [
    'the service server fails otherwise',
    checked(35),
    { page: 'AUTH_CODE', text: 'ZamErrorConnectUnknown', error: { number: 35, status: 408 } },
  ],
  ['nothing', undefined, { page: 'AUTH_CODE' }],
])('%s', (_, outcome, decision) => expect(decide(outcome, false)).toEqual(decision));

test('a refused password is named only when there was one', () => {
  expect(decide('wpassword', true)).toEqual({ page: 'PASSWORD', text: 'InvalidPassword' });
  expect(decide('wpassword', false)).toEqual({ page: 'PASSWORD' });
});
