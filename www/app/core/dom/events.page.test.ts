import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ce, createDiv } from './elements.ts';
import { evCoords, handleClick, handleEvent, unhandleEvent } from './events.ts';
import { platformWith } from '../platform.fixture.ts';
import { scrolling } from './scrolling.ts';
import { slots } from '../slots.ts';
import { ViewUtils } from '../view/view-utils.ts';

let row: HTMLElement;
let button: HTMLButtonElement;

beforeEach(() => {
  document.body.replaceChildren();
  row = createDiv(document.body);
  button = ce('button', '', 'Call', row);
});

test('each press is heard once, by whatever it is made', async () => {
  const heard: string[] = [];
  handleClick(button, () => heard.push('button'));
  handleClick(row, () => heard.push('row'));
  await userEvent.click(button);
  expect(heard).toEqual(['button', 'row']);
  button.focus();
  await userEvent.keyboard('{Enter}');
  await userEvent.keyboard(' ');
  expect(heard).toHaveLength(6);
});

test('a key press is a tap in the middle of the button', () => {
  let center;
  handleClick(button, ({ gesture }) => (center = gesture.center));
  button.click();
  const { left, top, width, height } = button.getBoundingClientRect();
  expect(center).toEqual({ x: left + width / 2, y: top + height / 2 });
});

test('a failing handler is logged, and the next press runs it again', () => {
  const lines: string[] = [];
  slots.PLATFORM_PLUGIN = platformWith({ log: (_level, tag, text) => lines.push(`${tag}: ${text}`) });
  handleClick(button, () => {
    throw new Error('oops');
  });
  button.click();
  button.click();
  const line = 'EventUtils: handleEvent() callback error: Error: oops';
  expect(lines).toEqual([line, line]);
});

test('handlers come off: by hand from all their targets, or with a signal', () => {
  let count = 0;
  const view = new AbortController();
  const list = row.childNodes as NodeListOf<HTMLElement>;
  const guarded = handleEvent(list, 'tap', () => count++);
  handleClick(button, () => count++, { signal: view.signal });
  button.click();
  expect(count).toBe(2);
  unhandleEvent(list, 'tap', guarded);
  view.abort();
  button.click();
  expect(count).toBe(2);
  expect(handleEvent(null, 'tap', () => {})).toBeNull();
});

test('a list of choices is one target, not its options', () => {
  const select = ce('select', '', '', row);
  ce('option', '', 'a', select);
  let target;
  handleEvent(select, 'change', (event) => (target = event.currentTarget));
  select.dispatchEvent(new Event('change'));
  expect(target).toBe(select);
});

test('the desktop layout marks what can be pressed, but for the main area', () => {
  ViewUtils.mainDiv = row;
  handleClick([row, button], () => {});
  handleEvent(row, 'scroll', () => {});
  expect([row.className, button.className]).toEqual(['', 'tappable']);
});

test('an event tells its place in an element', () => {
  row.style.cssText = 'position: absolute; left: 100px; top: 50px';
  const [clientX, clientY] = [130, 90];
  const touch = new Touch({ identifier: 1, target: button, clientX, clientY });
  const tap = Object.assign(new Event('tap'), { gesture: { center: { x: clientX, y: clientY } } });
  for (const event of [
    new MouseEvent('mousedown', { clientX, clientY }),
    new TouchEvent('touchstart', { touches: [touch], changedTouches: [touch] }),
    new TouchEvent('touchend', { changedTouches: [touch] }),
    tap,
  ]) {
    expect(evCoords(event, row)).toEqual({ x: 30, y: 40 });
    expect(evCoords(event)).toEqual({ x: 130, y: 90 });
  }
});

test('a drag moves the page unless it starts in a blocked element; lists in it scroll', () => {
  const list = createDiv(row);
  list.style.cssText = 'height: 20px; overflow: auto';
  const drag = (target: Element) => {
    let prevented = false;
    const gesture = { preventDefault: () => (prevented = true) };
    target.dispatchEvent(Object.assign(new Event('dragstart', { bubbles: true }), { gesture }));
    return !prevented;
  };
  expect(drag(list)).toBe(true);
  scrolling.blockFrom(row);
  scrolling.blockFrom(row);
  scrolling.allowChild(list);
  expect([drag(button), drag(list)]).toEqual([false, false]);
  createDiv(list).style.height = '50px';
  expect([drag(button), drag(list)]).toEqual([false, true]);
  scrolling.unblockFrom(row);
  scrolling.removeChild(list);
  expect(drag(button)).toBe(true);
  expect([scrolling.blocked, scrolling.allowed]).toEqual([[], []]);
});
