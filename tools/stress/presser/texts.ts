import type { App } from '../desk.ts';
import { areaOf } from './areas.ts';

declare const app: App;

const WRONG = /\b(undefined|null|NaN)\b|\[object|\{\d\}|%[sd]\b/;

/** The keys of the string table that can't be mistaken for a word or for another key's text. */
let keys: Set<string> | undefined;

function readKeys(): Set<string> {
  const texts = new Set<string>(Object.values(app.Locale.S));
  return new Set(Object.keys(app.Locale.S).filter((key) => /[a-z][A-Z]/.test(key) && !texts.has(key)));
}

/** Texts that no screen may show. */
export function wrongTexts(): string[] {
  keys ??= readKeys();
  const isWrong = (text: string) => WRONG.test(text) || text.split(/\W+/).some((word) => keys!.has(word));
  return [...document.body.querySelectorAll<HTMLElement>(':not(script, style)')].flatMap((element) => {
    const own = [...element.childNodes].filter((child) => child instanceof Text).map(({ data }) => data);
    const wrong = [...own, element.ariaLabel, element.title, element.getAttribute('placeholder')].filter(
      (text) => text && isWrong(text),
    );
    if (!wrong.length || !element.checkVisibility({ visibilityProperty: true })) return [];
    return wrong.map((text) => `"${text!.trim().slice(0, 100)}" on ${areaOf(element)}`);
  });
}
