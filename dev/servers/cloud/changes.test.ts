import { expect, test } from 'vitest';
import { isWished, type Wish } from './changes.ts';

const change = {
  topic: 'chat',
  method: 'POST',
  subject: '/2017-09-01/conversations/c1/messages/m1',
  content: { createdBy: 'u1', body: 'See https://meet.test/join/77', contentType: 'vnd.vorlund.action-card' },
};
const isCard = '/vnd.vorlund.action-card/i.test(@.content.contentType)';
const filter = (...tests: string[]) => ({ publicationFilter: `$.publications[?(${tests.join(' && ')})]` });

test.each<[Partial<Wish>, boolean]>([
  [{}, true],
  [{ topic: 'presence' }, false],
  [{ subjectFilter: '/conversations/[^/]+/messages/[^/]+$' }, true],
  [{ subjectFilter: '/conversations/[^/]+$' }, false],
  [{ methodFilter: '^PUT$' }, false],
  [filter("@.content.createdBy != 'u1'"), false],
  [filter("@.content.createdBy != 'u2'"), true],
  [filter('/https:\\/\\/meet.test\\/join\\/[0-9]+/i.test(@.content.body)', isCard), true],
  [filter('/https:\\/\\/meet.test\\/join\\/[0-9]+$/i.test(@.content.contentType)', isCard), false],
])('%o: %s', (wish, expected) => {
  expect(isWished({ topic: 'chat', ...wish }, change)).toBe(expected);
});
