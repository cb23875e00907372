import { expect, test, vi } from 'vitest';
import { PSP } from '../softphone/index.ts';
import { chooseWebPSP, front } from '../softphone/front/state.ts';
import { WZ_CHAT_VIEW } from '../views/chat/cloud/host/index.ts';
import { askBeforeReload } from './reload-question.ts';

const { FLAG_RINGING, FLAG_CONNECTING, FLAG_CALLING, FLAG_ACTIVE } = PSP;

test.for<[what: string, calls: number, holdsFiles: boolean, asks: boolean]>([
  ['nothing', 0, false, false],
  ['a call that nobody has accepted', FLAG_RINGING, false, false],
  ['one that waits for the microphone', FLAG_CONNECTING, false, false],
  ['one that rings at the other end', FLAG_CALLING, false, true],
  ['a talk', FLAG_ACTIVE, false, true],
  ['a talk, while another call rings', FLAG_ACTIVE | FLAG_RINGING, false, true],
  ['a file that was chosen or is on its way', 0, true, true],
])('before a reload ends %s', ([, calls, holdsFiles, asks]) => {
  chooseWebPSP(true);
  front.lineFlags = calls;
  vi.spyOn(WZ_CHAT_VIEW, 'holdsFiles').mockReturnValue(holdsFiles);
  askBeforeReload();
  const leaving = new Event('beforeunload', { cancelable: true });
  window.dispatchEvent(leaving);
  window.onbeforeunload = null;
  expect(leaving.defaultPrevented).toBe(asks);
});
