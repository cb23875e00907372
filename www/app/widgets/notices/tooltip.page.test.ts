import '../../../styles/app.css';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Messenger } from '../../core/bus.ts';
import { ce } from '../../core/dom/elements.ts';
import { kivo } from '../../core/kivo.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { activeOverlays, closeOverlay } from '../../core/view/overlays.ts';
import { Tooltip } from './tooltip.ts';

let button: HTMLButtonElement;
const texts = () => Array.from(document.querySelectorAll('[role=tooltip]'), ({ textContent }) => textContent);

/** The mouse comes to a point of the button and rests there. */
function rest(x: number, ms: number): void {
  const point = { clientX: x, clientY: 300, bubbles: true };
  button.dispatchEvent(new MouseEvent('mouseenter', point));
  button.dispatchEvent(new MouseEvent('mousemove', point));
  vi.advanceTimersByTime(ms);
}

beforeEach(() => {
  Object.assign(kivo.v, { w: innerWidth, h: innerHeight });
  document.body.replaceChildren();
  button = ce('button', '', 'Call', document.body);
  button.style.cssText = 'position: absolute; left: 400px; top: 300px';
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  closeOverlay('all');
  expect([texts(), activeOverlays]).toEqual([[], {}]);
});

test('it shows once the pointer rests, goes when it moves, and comes again', () => {
  Tooltip.addTooltip(button, 'Place a call', 'up');
  rest(410, 499);
  expect(texts()).toEqual([]);
  rest(411, 500);
  expect(texts()).toEqual(['Place a call']);
  rest(412, 100);
  expect(texts()).toEqual([]);
  vi.advanceTimersByTime(400);
  expect(texts()).toEqual(['Place a call']);
  button.dispatchEvent(new MouseEvent('mouseleave'));
});

test('not soon after a tap, and not while its owner says no', () => {
  let isOff = true;
  const tooltip = new Tooltip(button, 'Place a call', 'up', () => isOff);
  rest(410, 1000);
  isOff = false;
  rest(411, 100);
  button.click();
  rest(412, 600);
  expect(texts()).toEqual([]);
  rest(413, 500);
  expect(texts()).toEqual(['Place a call']);
  tooltip.hideTooltip();
});

test('one at a time; a call that comes in takes it off', () => {
  const other = ce('button', '', 'Chat', document.body);
  new Tooltip(button, 'Call').showTooltip();
  new Tooltip(other, 'Chat').showTooltip();
  expect([texts(), activeOverlays.tooltip?.length]).toEqual([['Chat'], 1]);
  Messenger.sendBroadcastMessage({ name: 'showInboundCallPage' });
});

test('without a direction it opens where there is room, and keeps to that', () => {
  const tooltip = new Tooltip(button, 'Call');
  tooltip.yPos = innerHeight - 30;
  tooltip.showTooltip();
  expect(tooltip.direction).toBe('up');
  tooltip.hideTooltip();
  tooltip.yPos = 100;
  tooltip.showTooltip();
  expect(tooltip.direction).toBe('up');
});

test('the keyboard brings it up beside the button', async () => {
  vi.useRealTimers();
  new Tooltip(button, 'Place a call', 'down');
  await userEvent.keyboard('{Tab}');
  expect(texts()).toEqual(['Place a call']);
  const top = document.querySelector('.tooltip-text')!.getBoundingClientRect().top;
  expect(Math.round(top - button.getBoundingClientRect().bottom)).toBe(8);
  await userEvent.keyboard('{Tab}');
});

test('phones have none', () => {
  METRICS.STATIC_LAYOUT = false;
  expect(Tooltip.addTooltip(button, 'Call')).toBeUndefined();
  METRICS.STATIC_LAYOUT = true;
});
