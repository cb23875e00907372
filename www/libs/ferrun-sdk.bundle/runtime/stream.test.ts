import { filter, from, type ObservableInput } from 'rxjs';
import { expect, test } from 'vitest';
import { Source } from './stream.ts';

test('a listener that fails stops no other, and its failure comes back to who pushed', () => {
  const source = new Source<number>();
  const failure = new Error('broken');
  const heard: string[] = [];
  const listen = (name: string) => source.stream.subscribe((value) => void heard.push(`${name}${value}`));
  source.stream
    .map((value) => value + 1)
    .filter((value) => value > 1)
    .subscribe(() => {
      throw failure;
    });
  const second = listen('a');
  source.stream.subscribe((value) => {
    // A listener that is added during a value gets the next one. A removed one gets none.
    if (value === 1) listen('b');
    third.unsubscribe();
  });
  const third = listen('c');

  expect(source.push(0)).toEqual([]);
  expect(source.push(1)).toEqual([failure]);
  second.unsubscribe();
  source.push(2);
  expect(heard).toEqual(['a0', 'a1', 'b2']);
});

test('a failed stream tells later listeners too', async () => {
  const source = new Source<number>();
  const next = source.stream.first();
  source.fail('refused');
  source.push(1);
  await expect(next).rejects.toBe('refused');
  await expect(source.stream.first()).rejects.toBe('refused');
});

test('the chat library’s streams can wrap it', () => {
  const source = new Source<number>();
  const heard: number[] = [];
  const listening = from(source.stream as unknown as ObservableInput<number>)
    .pipe(filter((value) => value > 1))
    .subscribe((value) => void heard.push(value));
  source.push(1);
  source.push(2);
  listening.unsubscribe();
  source.push(3);
  expect(heard).toEqual([2]);
});
