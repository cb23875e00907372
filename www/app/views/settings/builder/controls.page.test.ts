import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { METRICS } from '../../../core/view/metrics.ts';
import { fieldControl } from './controls.ts';

afterEach(() => {
  METRICS.STATIC_LAYOUT = true;
  document.body.replaceChildren();
});

test.each([
  ['phone, whose keyboard closes', false],
  ['desktop, which keeps the focus', true],
])('the Return key stores a field once on a %s', async (_device, isStatic) => {
  METRICS.STATIC_LAYOUT = isStatic;
  const store = vi.fn();
  const row = { kind: 'field', type: 'text', label: 'Personal Message', value: '', store } as const;
  fieldControl(document.body, row, (action) => action());
  const input = document.querySelector('input')!;
  await userEvent.fill(input, 'Back at 3');
  input.focus();
  await userEvent.keyboard('{Enter}');
  expect(document.activeElement === input).toBe(isStatic);
  input.blur();
  expect(store.mock.calls).toEqual([['Back at 3']]);
});
