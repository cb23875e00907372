import { expect, test } from 'vitest';
import { Device } from '../../../server/settings/device.fixture.ts';
import type { CallV2 } from '../../model/call.ts';

test.each([
  ['by way of the border gateway', true, 'remote'],
  ['at the call server', false, 'office'],
])('a softphone that is registered %s can answer on its own line', async (_, byGateway, line) => {
  const { SETTINGS } = await new Device().start();
  const { answerDestsOf } = await import('./phones.ts');
  SETTINGS.set('general.use_quorrel', byGateway);
  SETTINGS.set('accounts.name_of_account.quorrel.sip_user_name', 'z1');
  // As some configurations write it.
  SETTINGS.set('accounts.name_of_account.pbx.sip_user_name', 201);
  const destinations = [
    { id: 'remote', clHasSoftphone: true, zrgSipUserName: 'z1', sipUserName: '7' },
    { id: 'office', clHasSoftphone: true, zrgSipUserName: 'z2', sipUserName: '201' },
  ];
  const call = { getDestinations: () => destinations, pspCall: {} } as unknown as CallV2;
  expect(answerDestsOf(call).map(({ id }) => id)).toEqual([line]);
});

test('a softphone without a connection answers only the call that it has itself; one that registers gets it', async () => {
  const { USER } = await new Device().start();
  const { answerDestsOf } = await import('./phones.ts');
  const { front } = await import('../../../softphone/front/state.ts');
  const { PSP_Offline, PSP_RegisteringSlot } = (await import('../../../softphone/constants.ts')).stackStates;
  const own = { id: 'own' };
  Object.assign(USER, { activeSipPhoneDest: own });
  const answerable = (state: number, pspCall?: object) => {
    front.state = state;
    return answerDestsOf({ getDestinations: () => [own], pspCall } as unknown as CallV2);
  };
  expect([answerable(PSP_Offline, {}), answerable(PSP_Offline)]).toEqual([[own], []]);
  expect(answerable(PSP_RegisteringSlot)).toEqual([own]);
});
