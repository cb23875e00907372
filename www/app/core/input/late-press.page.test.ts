import { afterEach, beforeEach, expect, test } from 'vitest';
import { ce, createDiv } from '../dom/elements.ts';
import { hearPresses } from './gestures.ts';
import { changes, unasked } from './late-press.ts';

let below: HTMLElement;
let layer: HTMLElement;
let heard: string[] = [];

beforeEach(() => {
  hearPresses();
  heard = [];
  below = createDiv(document.body);
  below.style.cssText = 'position: fixed; inset: 0; width: 400px; height: 400px';
  layer = ce('div');
  layer.style.cssText = 'position: fixed; left: 0; top: 0; width: 200px; height: 400px';
  ce('button', '', 'OK', layer);
  ce('input', '', '', layer);
  below.onclick = () => heard.push('below');
  layer.onclick = () => heard.push('layer');
  unasked();
});
afterEach(() => {
  below.remove();
  layer.remove();
});

/** At x, by mouse unless told otherwise. */
function press(x: number, { pointerType = 'mouse', detail = 1 } = {}): void {
  const at = { clientX: x, clientY: 100, bubbles: true, cancelable: true, detail };
  const target = document.elementFromPoint(x, 100)!;
  target.dispatchEvent(new PointerEvent('pointerdown', { ...at, pointerType }));
  for (const name of ['mousedown', 'click']) target.dispatchEvent(new MouseEvent(name, at));
}

function hitKey(target: Element, key = 'Enter', repeat = false): void {
  const down = new KeyboardEvent('keydown', { key, repeat, bubbles: true, cancelable: true });
  if (target.dispatchEvent(down) && key === 'Enter') (target as HTMLElement).click();
}

function come(): void {
  document.body.append(layer);
  changes(layer);
}

function go(): void {
  changes(layer);
  layer.remove();
}

const settled = () => expect.poll(() => layer.ariaDisabled, { interval: 10 }).toBeNull();
const [button, field] = [() => layer.querySelector('button')!, () => layer.querySelector('input')!];

test('what comes by itself takes neither press nor key, until it has been there for a moment', async () => {
  come();
  press(100);
  hitKey(button());
  press(300);
  field().click();
  expect(heard).toEqual(['below', 'layer']);
  unasked();
  changes(layer);
  expect(layer.ariaDisabled).toBe('true');
  await settled();
  press(100);
  hitKey(button());
  expect(heard.slice(2)).toEqual(['layer', 'layer']);
});

test('what goes by itself takes the presses at its place along, and no others', async () => {
  come();
  await settled();
  go();
  press(100);
  press(300);
  expect(heard).toEqual(['below']);
});

test('below something else, nothing gets lost with what goes', async () => {
  come();
  const front = createDiv(document.body);
  front.style.cssText = below.style.cssText;
  front.onclick = () => heard.push('front');
  await settled();
  go();
  press(100);
  front.remove();
  expect(heard).toEqual(['front']);
});

type Way = { pointerType?: string; detail?: number };
const [finger, again]: Way[] = [{ pointerType: 'touch' }, { detail: 2 }];

test.each<[string, (() => void)[], string[]]>([
  ['can be used at once', [() => press(100, finger)], ['layer']],
  ['isn’t pressed by a double click', [() => press(300, again)], []],
  ['isn’t pressed by a finger that taps twice', [() => press(305, finger)], []],
  [
    'takes the same press once more, after another one',
    [() => press(20, finger), () => press(300, finger)],
    ['layer', 'layer'],
  ],
  [
    'takes a quick click after a key',
    [() => hitKey(document.body, 'Escape'), () => press(300, again)],
    ['layer'],
  ],
  ['takes the Enter key at once', [() => hitKey(button())], ['layer']],
  ['doesn’t take a key that is held since before', [() => hitKey(button(), 'Enter', true)], []],
])('what the user has asked for %s', (_what, then, expected) => {
  layer.style.width = '400px';
  below.onclick = come;
  press(300, finger);
  for (const act of then) act();
  expect(heard).toEqual(expected);
});
