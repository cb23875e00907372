import { beforeAll, expect, test } from 'vitest';
import { en } from '../../../lang/en.ts';
import { Locale } from '../../core/locale.ts';
import { listText, previewText, typedText, type WordedMessage } from './message-text.ts';

beforeAll(() => void Object.assign(Locale, en));

const typed = (message: string) => ({ _messageType: 'chatMessage', message });
const cloud = (kind: string, body: string) => ({ contentType: `application/vnd.vorlund.${kind}`, body });

test.each<[WordedMessage, string]>([
  [typed('42'), '42'],
  [typed('[1]'), 'Click to view'],
  [typed(''), 'Click to view'],
  [typed('&lt;img&gt; &amp;lt;'), '<img> &lt;'],
  [{ _messageType: 'chat_conv_cleared', message: { time: 1 } }, 'Chat history cleared'],
  [{ _messageType: 'chatFileLinkMessage', url: 'https://uc.test/files/plan.pdf' }, 'plan.pdf'],
  [cloud('location', '{}'), 'Ann Lee shared a location'],
  [cloud('attachment', '{}'), 'Ann Lee uploaded a file'],
  [cloud('quoted-message', '{"content":{"body":"Yes"}}'), 'Yes'],
  [cloud('quoted-message', '{"content":{"body":"<b>Yes</b>","contentType":"text/html"}}'), 'Yes'],
  [cloud('quoted-message', '{"cite":{"body":"No"},"content":{"contentType":"text/plain"}}'), 'Click to view'],
  [cloud('action-card', '{"body":"Join"}'), 'Join'],
  [cloud('action-card', '{"body":"<b>Join</b> us","bodyContentType":"Text/HTML; charset=utf-8"}'), 'Join us'],
  [cloud('action-card', '{"body'), 'Click to view'],
  [{ ...cloud('system-message', '{}'), fallbackText: 'Renamed' }, 'Renamed'],
])('in a list, %j reads "%s"', (record, text) => {
  expect(previewText(record, 'Ann Lee')).toBe(text);
});

test.each([
  ['system', 'Elin has joined'],
  ['bob', 'Bob: Elin has joined'],
  ['bob', 'Bob has left'],
])('a stream’s notice by %s reads "%s" in a list', (createdBy, text) => {
  const notice = { ...cloud('system-message', '{}'), createdBy, fallbackText: text.replace('Bob: ', '') };
  expect(listText(notice, (id) => (id === 'bob' ? 'Bob' : ''), true)).toBe(text);
});

test.each(['@ID', '(@ID)', '@{ID}, please'])('a list names who is mentioned as "%s"', (form) => {
  const id = '0A1b2c3d-0000-4000-8000-00000000000f';
  const message = { contentType: 'text/plain', createdBy: 'bob', body: `Ask ${form.replace('ID', id)}` };
  const text = listText(message, (user) => (user === id ? 'Ann Lee' : ''), false);
  expect(text).toBe(`Ask ${form.replace(/\{?ID\}?/, 'Ann Lee')}`);
});

test('a bubble shows what was typed, also where a list can’t', () => {
  expect(typedText(typed('[1]'))).toBe('[1]');
});
