import { expect, test, vi } from 'vitest';
import { NoAnswer, Translations } from './translations.ts';

const sources = [
  { prefix: 'a/', suffix: '' },
  { prefix: 'b/', suffix: '' },
];

test('the later source wins, English fills the gaps, and a broken file costs only its own texts', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const files: Record<string, string> = {
    'a/en': '{"chat": {"hello": "Hello {{name}}", "bye": "Bye", "ok": "Fine"}, "__proto__": {"bad": "x"}}',
    'b/en': '{"chat": {"ok": "OK"}}',
    'a/de': '{"chat": {"hello": "Hallo {{ name }}"}}',
    'b/de': '<html>',
  };
  const texts = new Translations(sources, async (path) => JSON.parse(files[path]!));
  await texts.use('de');
  const shown = ['chat.hello', 'chat.bye', 'chat.ok', 'bad'].map((key) =>
    texts.text(key, { name: '{{name}} $&' }),
  );
  expect(shown).toEqual(['Hallo {{name}} $&', 'Bye', 'OK', 'bad']);
});

test('the language that was asked for last wins, whichever file comes last', async () => {
  let release = () => {};
  const slow = new Promise<void>((resolve) => (release = resolve));
  const texts = new Translations(sources, async (path) => {
    if (path.endsWith('de')) await slow;
    return { name: path };
  });
  const german = texts.use('de');
  await texts.use('fr');
  release();
  await german;
  expect(texts.text('name')).toBe('b/fr');
});

test('texts that fail to load are retried after the outage', async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  let isDown = true;
  const texts = new Translations(sources, async () => {
    if (isDown) throw new NoAnswer();
    return { hello: 'Hello' };
  });
  const shown: string[] = [];
  texts.onChange(() => shown.push(texts.text('hello')));
  await texts.use('de');
  await vi.advanceTimersByTimeAsync(60_000);
  isDown = false;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(shown).toEqual(['hello', 'Hello', 'Hello']);
  vi.useRealTimers();
});
