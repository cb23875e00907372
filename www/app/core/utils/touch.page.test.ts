import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { longerTap, scrollTop } from './touch.ts';

let element: HTMLElement;
beforeEach(() => {
  vi.useFakeTimers();
  element = document.body.appendChild(document.createElement('div'));
});
afterEach(() => {
  vi.useRealTimers();
  element.remove();
});

test('a hold becomes a long press unless the finger leaves, and the latest callback hears it', () => {
  const heard: string[] = [];
  longerTap(element, () => heard.push('first'));
  longerTap(element, () => heard.push('second'));
  const hold = () => element.dispatchEvent(new Event('hold', { bubbles: true }));

  hold();
  vi.advanceTimersByTime(400);
  element.dispatchEvent(new Event('touchend'));
  vi.advanceTimersByTime(1000);
  expect(heard).toEqual([]);

  hold();
  vi.advanceTimersByTime(500);
  expect(heard).toEqual(['second']);
});

test.each([7, 995])(
  'a list scrolled by %d pixels moves to its top, then stays where the user takes it',
  (distance) => {
    element.style.cssText = 'height: 100px; overflow: auto';
    element.appendChild(document.createElement('div')).style.height = '2000px';
    element.scrollTop = distance;
    scrollTop(element);
    vi.advanceTimersByTime(20);
    expect(element.scrollTop).toBeLessThan(distance);
    expect(element.scrollTop).toBeGreaterThan(0);
    vi.advanceTimersByTime(200);
    expect(element.scrollTop).toBe(0);
    element.scrollTop = 50;
    vi.advanceTimersByTime(200);
    expect(element.scrollTop).toBe(50);
  },
);
