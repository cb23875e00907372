import { expect, test } from 'vitest';
import { createDiv } from './dom/elements.ts';
import { completeOlderSafari } from './older-safari.ts';

test('what an older Safari lacks does the same as the browser’s own', () => {
  Reflect.deleteProperty(AbortSignal, 'any');
  Reflect.deleteProperty(Element.prototype, 'checkVisibility');
  completeOlderSafari();

  const [first, second] = [new AbortController(), new AbortController()];
  const joint = AbortSignal.any([first.signal, second.signal]);
  expect(joint.aborted).toBe(false);
  second.abort('gone');
  expect([joint.reason, AbortSignal.any([first.signal, second.signal]).reason]).toEqual(['gone', 'gone']);

  const row = createDiv(createDiv(document.body), '', 'Row');
  const shows = (style: string) => {
    row.parentElement!.style.cssText = style;
    return row.checkVisibility({ visibilityProperty: true });
  };
  expect(['', 'visibility: hidden', 'display: none'].map(shows)).toEqual([true, false, false]);
});
