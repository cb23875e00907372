import { expect, test } from 'vitest';
import type { Deployment } from '../self/entries.ts';
import { chooseDeployment } from './choose.ts';
import { completed, readSimpleDeployment, renamed, type ImportCredentials } from './credentials.ts';
import type { ImportFailure } from './failure.ts';

const destinations = [
  { id: 1, number: '81', sipUserName: 'sip1', zrgSipUserName: 'zrg1' },
  { id: 2, number: '82', sipUserName: 'sip2', zrgSipUserName: 'zrg2' },
];

/** The chosen entry's place in the list, or the failure's code. */
function outcomeOf(credentials: ImportCredentials, numbers: (string | undefined)[]): string {
  const list = numbers.map((dn) => ({ dn }) as Deployment);
  try {
    return `entry ${list.indexOf(chooseDeployment({ ...credentials, destinations }, list).deployTarget)}`;
  } catch (failure) {
    const { code, deployments } = failure as ImportFailure;
    return `${code}${deployments ? ', to choose from' : ''}`;
  }
}

test.each([
  ['nothing deployed', {}, [], '45'],
  ['typed, one number', {}, ['82'], 'entry 0'],
  ['typed, no softphone', {}, [undefined], 'entry 0'],
  ['typed, two numbers', {}, ['81', '82'], '46, to choose from'],
  ['found, without a line', { autoDeploy: true }, ['81', undefined], 'entry 1'],
  ['found, without a line, only numbers', { autoDeploy: true }, ['81'], '46'],
  ['the gateway’s name first', { zrgSipUserName: 'zrg2', sipUserName: 'sip1' }, ['81', '82'], 'entry 1'],
  ['then the direct one', { zrgSipUserName: 'gone', sipUserName: 'sip1' }, ['81', '82'], 'entry 0'],
  ['the last entry of a number', { sipUserName: 'sip1' }, ['81', '82', '81'], 'entry 2'],
  ['a line that is not deployed', { sipUserName: 'sip1' }, ['82'], '46'],
  ['a line that is gone', { sipUserName: 'gone', autoDeploy: true }, [undefined], '46'],
])('%s', (_, credentials, numbers, outcome) => expect(outcomeOf(credentials, numbers)).toBe(outcome));

test.each([
  [{ host: 'uc.test', username: 'ann' }, ['uc.test', 'ann', 'ann']],
  [{ login: 'ann@uc.test' }, ['uc.test', 'ann@uc.test', 'ann']],
  [{ login: 'ann@sales@uc.test' }, ['uc.test', 'ann@sales@uc.test', 'ann@sales']],
  [{ login: 'ann' }, undefined],
  [{ username: 'ann' }, undefined],
  [{ login: 'ann@uc.test/other?' }, undefined],
])('%j names host, login and user', (given, names) => {
  const found = completed(given);
  expect(found && [found.host, found.login, found.username]).toEqual(names);
});

test.each([
  ['ann@uc.test', 'bob', 'bob@uc.test'],
  ['ann', 'bob', 'bob'],
  ['ann@uc.test', 'bob@other.test', 'bob@other.test'],
  ['ann@uc.test', '', 'ann@uc.test'],
])('%s with the name "%s" typed logs in as %s', (login, typed, result) => {
  expect(renamed({ host: 'uc.test', login, username: 'ann' }, typed).login).toBe(result);
});

test.each(['', '{', 'null', '{"username":"ann"}', '{"host":5}'])('"%s" prepares no device', (text) => {
  expect(readSimpleDeployment(text)).toBeUndefined();
});
