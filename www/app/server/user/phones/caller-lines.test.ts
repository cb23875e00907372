import { expect, test } from 'vitest';
import { replaceSettings } from '../../../core/settings/tree.ts';
import { SERVICES } from '../../services/index.ts';
import { user } from '../state.ts';
import { getCLIList, loadCallerLines, loadMissingCallerLines } from './caller-lines.ts';

test('a list that a start has failed to get comes with the next link, and is then not asked for again', async () => {
  replaceSettings({ currentServerVersion: { value: '9.6' } });
  Object.assign(user, { account: { pbxType: 'VORLUND_7710' }, destinations: [{ id: 1, type: 'DeskPhone' }] });
  let asked = 0;
  const answers = [() => Promise.reject(new Error('busy')), async () => ({ result: { clinumbers: [1] } })];
  Object.assign(SERVICES, { getCLINumbers: () => answers[asked++]!() });
  await expect(loadCallerLines()).rejects.toThrow('busy');
  await loadMissingCallerLines();
  await loadMissingCallerLines();
  expect([asked, getCLIList()]).toEqual([2, [1]]);
});
