import { expect, test } from 'vitest';
import { CategoryEdits } from './category-edits.ts';

const [team, clients] = [Object.freeze({ id: 1, name: 'Team' }), Object.freeze({ id: 2, name: 'Clients' })];

test('only what is left of the edits is sent', () => {
  const edits = new CategoryEdits([team, clients]);
  edits.rename(team, 'Crew');
  edits.rename(clients, 'Buyers');
  edits.remove(clients);
  edits.remove(edits.add('Soon gone')!);
  edits.rename(edits.add('New')!, 'Newer ');
  expect(edits.changes).toEqual({
    added: ['Newer '],
    renamed: [{ id: 1, name: 'Crew' }],
    removed: [clients],
  });
});

test('two names are the same only letter by letter, also between a new one and a renamed one', () => {
  const edits = new CategoryEdits([team, clients]);
  expect(edits.add('Team')).toBeUndefined();
  const added = edits.add('team')!;
  expect(edits.hasDuplicate).toBe(false);
  edits.rename(clients, 'team');
  expect(edits.hasDuplicate).toBe(true);
  edits.remove(added);
  expect(edits.hasDuplicate).toBe(false);
});
