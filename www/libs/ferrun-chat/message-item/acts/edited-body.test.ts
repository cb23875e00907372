import { expect, test } from 'vitest';
import { contentTypes } from '../../records/content-types.ts';
import { messageOf } from '../messages.fixture.ts';
import { editedBody } from './edited-body.ts';

const cite = { messageId: 'm0', createdBy: 'ann', body: 'word '.repeat(20).trim() };
const reply = messageOf(contentTypes.QUOTED, { cite, content: { body: 'Old', contentType: 'text/plain' } });

test.each([
  ['a <b> c', cite.body],
  ['x'.repeat(764), `${'word '.repeat(9).trim()}...`],
  ['"'.repeat(764), `${'word '.repeat(9).trim()}...`],
])('a reply’s cite gives way to its words, down to a line (%#)', (text, cited) => {
  expect(JSON.parse(editedBody(reply, text))).toEqual({
    cite: { ...cite, body: cited },
    content: { body: text, contentType: 'text/plain' },
  });
});
