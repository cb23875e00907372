import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../services/texts.fixture.ts';
import { DropdownList } from './dropdown-list.ts';

test('the list box is worked by keyboard, and keeps Escape to itself while it is open', async () => {
  const stage = document.body.appendChild(document.createElement('div'));
  onTestFinished(() => stage.remove());
  const listData = ['wz_chat.files', 'wz_chat.images', 'wz_chat.members'];
  const list = stage.appendChild(Object.assign(new DropdownList(), { listData, prefix: 'Show' }));
  const told: string[] = [];
  list.addEventListener('selectedOption', (event) => told.push((event as CustomEvent).detail));
  stage.addEventListener('keydown', ({ key }) => key === 'Escape' && told.push(key));
  await list.updateComplete;
  list.querySelector('button')!.focus();

  const steps = [
    ['{ArrowDown}', 'Files', true],
    ['{ArrowUp}', 'Files', true],
    ['{End}{ArrowDown}', 'Members', true],
    ['{Home}{ArrowDown}', 'Images', true],
    ['{Enter}', 'Show', false],
    ['{Shift}m', 'Members', true],
    ['{Escape}', 'Show', false],
    ['{Escape}', 'Show', false],
  ] as const;
  const seen = () => [
    document.activeElement!.textContent!.trim(),
    list.querySelector('ul')!.matches(':popover-open'),
  ];
  for (const [keys, focused, isOpen] of steps) {
    await userEvent.keyboard(keys);
    await expect.poll(seen).toEqual([focused, isOpen]);
  }
  expect(told).toEqual(['wz_chat.images', 'Escape']);
});
