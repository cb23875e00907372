import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { scrollTop } from './scrolling.ts';

let element: HTMLElement;
beforeEach(() => {
  vi.useFakeTimers();
  element = document.body.appendChild(document.createElement('div'));
});
afterEach(() => {
  vi.useRealTimers();
  element.remove();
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
