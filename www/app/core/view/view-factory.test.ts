import { expect, test } from 'vitest';
import { ViewFactory } from './view-factory.ts';

const voicemail = (callerID: string, recordingID?: number) => ({
  list: [{}, { message: { callerID, recordingID } }],
  index: 1,
});

test.each([
  ['voicemailfaxcontainer', voicemail('200', 7), voicemail('200', 7), true],
  ['voicemailfaxcontainer', voicemail('200', 7), voicemail('200', 8), false],
  ['voicemailfaxcontainer', voicemail('200'), voicemail('200'), false],
  ['voicemailfaxcontainer', voicemail('200', 7), { list: [] }, false],
  ['contactedit', { contact: { id: 'a' } }, { contact: { id: 'a' } }, true],
  ['contactedit', { call: { type: 1, id: 5 } }, { call: { type: 1, id: 5 } }, true],
  ['contactedit', { call: { type: 1, id: 5 } }, { call: { type: 2, id: 5 } }, false],
  ['contactedit', { contact: {} }, { contact: {} }, false],
  ['groupedit', { group: { id: 3 } }, { group: { id: 3 } }, true],
  ['newChat', { chatConvId: 12 }, { chatConvId: 12 }, true],
  ['newChat', { chatConvId: 12, chatCorrId: 1 }, { chatConvId: 13, chatCorrId: 1 }, false],
  ['newChat', { chatConvId: '12', chatCorrId: 1 }, { chatConvId: 12, chatCorrId: 1 }, true],
  ['newChat', { chatConvId: '12' }, { chatConvId: '12' }, false],
  ['FerrunChat', { chatConvId: 'x' }, { chatConvId: 'x' }, true],
  ['FerrunChat', {}, {}, false],
  ['davavajssdk', { channelid: 'c' }, { channelid: 'c' }, true],
  ['campaign', {}, {}, true],
  ['createstatus', {}, {}, true],
  ['createstatus', { item: { id: 4 } }, {}, false],
  ['newSchedule', { schedule: { id: 4 } }, { schedule: { id: 4 } }, true],
  ['phonekeypad', { number: 1 }, { number: 1 }, false],
])('%s: asked %j, shown %j: %s', (view, asked, shown, matches) => {
  expect(ViewFactory.messageMatchesPage({ view, msg: asked }, { msg: shown })).toBe(matches);
  expect(ViewFactory.messageMatchesPage({ view, ...asked }, { msg: shown })).toBe(matches);
});

test('a page of another name never matches', () => {
  const page = { msg: {}, subView: { name: 'createGroup' } as never };
  expect(ViewFactory.messageMatchesPage({ view: 'createGroup' }, page)).toBe(true);
  expect(ViewFactory.messageMatchesPage({ view: 'campaign' }, page)).toBe(false);
  expect(ViewFactory.messageMatchesPage(null, page)).toBe(false);
});

test.each([
  ['contactedit', 'JSViewParrentMissingException: JSView contactedit requires a parent View!'],
  ['settings', 'JSViewParrentMissingException: ViewSetting requires a parent View!'],
])('%s needs a parent', (name, text) => {
  expect(() => ViewFactory.createView(name, {}, null as never)).toThrow(text);
});
