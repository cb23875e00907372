import { expect, test } from 'vitest';
import { Deferred } from '../core/deferred.ts';
import { entriesAtServer } from './lost-answers.ts';

interface Meet {
  id: number;
  name: string;
}

/** What the second attempt hears, and which entries the two get in the end. */
test.each([
  ['one that never arrived doesn’t get that of the next', [false, true], 'an answer', [undefined, 1]],
  ['two whose answers got lost get one each', [true, true], 'nothing', [1, 2]],
])('of two attempts with one name, %s', async (_, arrived, heard, got) => {
  const atServer: Meet[] = [];
  let known: Meet[] = [];
  const meets = entriesAtServer<Meet>(
    () => known,
    async () => (known = [...atServer]),
    ({ name }) => name,
  );
  const [first, second] = arrived.map((hasArrived) => {
    const reply = new Deferred<Meet>();
    const meet = { id: atServer.length + 1, name: 'Ann - meeting' };
    if (hasArrived) atServer.push(meet);
    const made = meets.make({ ...meet, id: 0 }, () => reply.promise).catch(() => undefined);
    return { answer: () => reply.resolve(meet), lose: () => reply.reject(new Error('No answer')), made };
  });
  if (heard === 'an answer') second!.answer();
  first!.lose();
  second!.lose();
  expect([(await first!.made)?.id, (await second!.made)?.id]).toEqual(got);
});
