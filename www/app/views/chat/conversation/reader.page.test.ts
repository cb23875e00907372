import { expect, onTestFinished, test, vi } from 'vitest';
import { CHATMODEL } from '../../../chat/index.ts';
import type { ServerChatMessage } from '../../../chat/records.ts';
import { send } from '../../../core/bus.ts';
import { kivo } from '../../../core/kivo.ts';
import type { View } from '../../../core/view/view.ts';
import { Reader } from './reader.ts';

test.each([
  ['over the pages', { inert: true }],
  ['in its place', { className: 'behind-call' }],
])('what comes while a call’s screen lies %s is read when that has gone', (_, cover) => {
  const marked = vi.spyOn(CHATMODEL, 'markChatsAsRead').mockReset().mockResolvedValue(undefined);
  Object.assign(kivo, { app: { isTopView: () => true } });
  const page = Object.assign(document.createElement('div'), cover);
  const container: HTMLElement = page.appendChild(document.createElement('div'));
  const ending = new AbortController();
  onTestFinished(() => ending.abort());
  const message = { _read: false } as ServerChatMessage;

  new Reader({ container, signal: ending.signal } as View).add([message]);
  expect(marked).not.toHaveBeenCalled();
  Object.assign(page, { inert: false, className: '' });
  send('nativeUiChange');
  expect(marked).toHaveBeenCalledExactlyOnceWith([message]);
});
