import { expect, onTestFinished, test, vi } from 'vitest';
import { connectFloors } from '../../../application/floors.ts';
import { CallV2 } from '../../../calls/model/call.ts';
import { CALL_STATE } from '../../../calls/model/constants.ts';
import { CALL_VIEW } from '../../../calls/ui/constants.ts';
import { CALL_UI } from '../../../calls/ui/index.ts';
import { CHATMODEL } from '../../../chat/index.ts';
import { Deferred } from '../../../core/deferred.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { roof } from '../../../core/roof.ts';
import { replaceSettings } from '../../../core/settings/tree.ts';
import type { JSView } from '../../../core/view/view.ts';
import { en } from '../../../../lang/en.ts';
import { RingingScreen } from './screen.ts';

test.each([
  ['Bob rings', 'Bob'],
  ['Bob and Dev ring', 'Bob'],
  ['only Dev rings', ''],
])('Bob’s call is declined with a message, and no other one, when by then %s', async (state, declined) => {
  Object.assign(Locale, en);
  connectFloors();
  replaceSettings({});
  Object.assign(kivo, { app: { pages: {} }, logCheckpoint() {} });
  const ending = new AbortController();
  const container = document.body.appendChild(document.createElement('div'));
  onTestFinished(() => (ending.abort(), container.remove()));
  const screen = new RingingScreen({ container, signal: ending.signal } as unknown as JSView);
  const ring = (displayLabel: string) => {
    const call = new CallV2();
    const contact = { id: displayLabel, login: displayLabel };
    Object.assign(call, { displayLabel, state: CALL_STATE.RINGING, contact, presenceContact: contact });
    const primaryCall = { callV2: call, answerDests: [], fDecline: true };
    screen.take({ primaryCall, view: CALL_VIEW.INCOMING } as unknown as Parameters<typeof screen.take>[0]);
    return call;
  };
  const decline = vi.spyOn(CALL_UI, 'doDeclineCall').mockReset().mockResolvedValue(undefined);
  const chat = new Deferred<object>();
  Object.assign(CHATMODEL, { startChat: () => chat.promise });
  const hasOpened = vi.fn(({ msg }) => msg.defer.resolve());
  Object.assign(roof.App, { queueShowRequest: hasOpened });

  const bob = ring('Bob');
  screen.chatBack();
  if (!state.includes('Bob')) bob.state = CALL_STATE.IDLE;
  if (state.includes('Dev')) ring('Dev');
  chat.resolve({ corrId: 1, contacts: [] });
  await vi.waitFor(() => expect(hasOpened).toHaveBeenCalled());
  await new Promise((resolve) => setTimeout(resolve));
  expect(decline.mock.calls.map(([call]) => call!.displayLabel).join()).toBe(declined);
});
