import { beforeEach, expect, test, vi } from 'vitest';
import { en } from '../../../lang/en.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { App } from '../app.ts';
import { onLocalNotifAction, pushTypeDetail } from './notification-actions.ts';

beforeEach(() => {
  Object.assign(Locale, en);
  App.showRequest = null;
  App.startModeIsPush = false;
});

const payload = { content: { conversationId: 'c1', body: 'see you at noon' } };

test.each<[object, object | null]>([
  [
    { type: 'chat', convId: '7' },
    { type: 'chat', convId: '7' },
  ],
  [
    { type: 'FerrunStream', convId: 's1', isStream: true },
    { type: 'quillo', convId: 's1', isStream: true },
  ],
  [{ type: 'fax' }, { type: 'voicemail' }],
  [{ type: 'missedcall' }, { type: 'caller' }],
  [{ type: 'networkaddresschange' }, { name: 'showPage', pageName: 'settings' }],
  [{ payload }, { type: 'FerrunChat', convId: 'c1', fromPush: true, payload }],
  [{ payload: JSON.stringify(payload) }, { type: 'FerrunChat', convId: 'c1', fromPush: true, payload }],
  [{ payload: JSON.stringify(payload).slice(0, -9) }, { type: 'FerrunChat', convId: 'c1', fromPush: true }],
  [{ payload: '' }, null],
  [{ type: 'constructor' }, null],
])('%j leads to its place once the main view can show it', (action, expected) => {
  onLocalNotifAction(action);
  if (expected) expect(App.showRequest).toMatchObject(expected);
  else expect(App.showRequest).toBeNull();
});

test('the push that started the app opens home first, and its conversation later', () => {
  App.startModeIsPush = true;
  onLocalNotifAction({ payload });
  expect(App.showRequest).toMatchObject({ type: 'home' });
  expect(pushTypeDetail).toMatchObject({ convId: 'c1', payload });
  onLocalNotifAction({ payload });
  expect(App.showRequest).toMatchObject({ type: 'FerrunChat' });
});

test('message texts stay out of the log', () => {
  const log = vi.spyOn(LOG, 'log').mockImplementation(() => {});
  onLocalNotifAction({ type: 'chat', message: 'see you at noon', payload });
  onLocalNotifAction({ payload: JSON.stringify(payload) });
  expect(JSON.stringify(log.mock.calls)).toContain('onLocalNotifAction');
  expect(JSON.stringify(log.mock.calls)).not.toContain('noon');
  log.mockRestore();
});
