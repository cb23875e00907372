import { expect, test } from 'vitest';
import { modesOf } from './record.ts';

test.each([
  [undefined, { audio: true, web: true }],
  [{}, { audio: true, web: true }],
  [{ web: true }, { web: true }],
])('a conference of the type %j is held by %j', (zebConfType, modes) => {
  expect(modesOf({ meetId: '1', zebConfType })).toEqual(modes);
});
