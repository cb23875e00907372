import { expect, test } from 'vitest';
import { CategoryEdits } from './category-edits.ts';

const [team, clients] = [Object.freeze({ id: 1, name: 'Team' }), Object.freeze({ id: 2, name: 'Clients' })];

test('edits that cancel each other are not sent', () => {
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

test('names are compared exactly, also between a new and a renamed category', () => {
  const edits = new CategoryEdits([team, clients]);
  expect(edits.add('Team')).toBeUndefined();
  const added = edits.add('team')!;
  expect(edits.hasDuplicate).toBe(false);
  edits.rename(clients, 'team');
  expect(edits.hasDuplicate).toBe(true);
  edits.remove(added);
  expect(edits.hasDuplicate).toBe(false);
});

test('after a save that failed halfway, only the rest is left', () => {
  const edits = new CategoryEdits([team, clients]);
  edits.rename(team, 'Crew');
  edits.remove(clients);
  for (const name of ['Made', 'Lost']) edits.add(name);
  const rest = edits.over([team, clients, { id: 7, name: 'Made' }]);
  expect(rest.categories.map(({ name }) => name)).toEqual(['Crew', 'Made', 'Lost']);
  expect(rest.changes).toEqual({
    added: ['Lost'],
    renamed: [{ id: 1, name: 'Crew' }],
    removed: [clients],
  });
});

test('a category that was missing in a list for a moment is not deleted at the service', () => {
  const edits = new CategoryEdits([team, clients]);
  expect(edits.forgetMissing([team])).toEqual([clients]);
  expect(edits.over([team, clients]).changes.removed).toEqual([]);
});
