import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Deferred } from '../../../core/deferred.ts';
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

test('a text that couldn’t be stored stays in its field, and is stored when that is left again', async () => {
  const store = vi.fn(async (_text: string) => store.mock.calls.length > 1);
  const row = { kind: 'field', type: 'text', label: 'Personal Message', value: '', store } as const;
  const control = fieldControl(document.body, row, (action) => action());
  const input = document.querySelector('input')!;
  await userEvent.fill(input, 'Back at 3');
  for (const calls of [1, 2, 2]) {
    input.focus();
    input.blur();
    await Promise.allSettled(store.mock.results.map(({ value }) => value));
    control.show(row);
    expect([store.mock.calls.length, input.value]).toEqual([calls, calls === 1 ? 'Back at 3' : '']);
  }
});

test('a text that fails after a later one was stored isn’t retried', async () => {
  const first = new Deferred<boolean>();
  const store = vi.fn((text: string) => (text === 'Back at 3' ? first.promise : true));
  const row = { kind: 'field', type: 'text', label: 'Personal Message', value: '', store } as const;
  fieldControl(document.body, row, (action) => action());
  const input = document.querySelector('input')!;
  for (const text of ['Back at 3', 'Back at 4']) {
    await userEvent.fill(input, text);
    input.blur();
  }
  first.resolve(false);
  await first.promise;
  input.focus();
  input.blur();
  expect(store.mock.calls).toEqual([['Back at 3'], ['Back at 4']]);
});
