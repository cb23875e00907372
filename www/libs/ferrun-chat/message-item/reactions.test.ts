import { expect, test } from 'vitest';
import { ReactionMap } from './reactions.ts';

const by = (createdBy: string, reactionId: string, reaction = '👍') => ({ createdBy, reactionId, reaction });

test('a record’s reactions are taken once, without their duplicates, and live changes outlast it', () => {
  const map = new ReactionMap();
  const collection = {};
  const items = [by('ann', 'r1'), by('ann', 'r2'), by('bob', 'r3', '__proto__')];
  expect(map.take('m1', collection, items)).toEqual([by('ann', 'r2')]);

  map.add('m1', by('carla', 'r4'));
  expect(map.remove('r1')).toBe('m1');
  expect(map.take('m1', collection, items)).toEqual([]);
  expect(map.of('m1', '👍')).toEqual([{ userId: 'carla', reactionId: 'r4' }]);
  expect(map.idOf('m1', '__proto__', 'bob')).toBe('r3');

  // News that comes again or late.
  expect(map.add('m1', by('ann', 'r1'))).toBe(false);
  expect(map.take('m1', {}, [by('ann', 'r1'), by('carla', 'r4'), by('bob', 'r3', '__proto__')])).toEqual([]);
  expect(map.of('m1', '👍')).toHaveLength(1);

  map.remove('r3');
  map.remove('r4');
  expect(map.has('m1')).toBe(false);
});
