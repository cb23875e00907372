import { expect, test } from 'vitest';
import { connectFloors } from '../../application/floors.ts';
import { replaceSettings } from '../../core/settings/tree.ts';
import { readStatus } from '../../presence/status/record.ts';
import { STATUS } from '../../presence/status/index.ts';
import { SERVICES } from '../../server/services/index.ts';
import { loadCallerLines } from '../../server/user/phones/caller-lines.ts';
import { user } from '../../server/user/state.ts';
import { getCLINumber } from './caller-line.ts';

connectFloors();
replaceSettings({ currentServerVersion: { value: '9.6' } });
Object.assign(user, { account: { pbxType: 'VORLUND_7710' }, destinations: [{ id: 1, type: 'DeskPhone' }] });

test.each([
  ['2001', 2001],
  [2001, '2001'],
])('the line %j shows where the status names %j', async (line, chosen) => {
  SERVICES.getCLINumbers = async () => ({ result: { clinumbers: { cliNumber: line } } });
  await loadCallerLines();
  STATUS.getCurrentStatus = () => readStatus({ id: 1, cliNumber: chosen as string });
  expect(getCLINumber()).toBe('2001');
});
