import { html, render } from 'lit';
import { afterEach, expect, test, vi } from 'vitest';
import { publish, type Component } from './bridge.ts';

let names = 0;

afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

/** An element whose component records everything that happens to it. */
function published(prepare: (element: any) => void = () => {}) {
  const name = `test-element-${++names}`;
  const element: any = document.createElement(name);
  const seen: string[] = [];
  prepare(element);
  publish(
    name,
    { sendInput: 'command', userId: 'state', count: 'state' },
    (host, emit): Component & { userId: unknown; sendInput: unknown } => ({
      userId: undefined,
      set sendInput(value: unknown) {
        seen.push(`send ${value}`);
        emit('onSent', value);
      },
      changed: (changes) => seen.push(`changed ${[...changes.keys()]}`),
      started: () => seen.push('started'),
      destroyed: () => seen.push('destroyed'),
      draw() {
        render(html`<p>${this.userId}</p>`, host);
      },
    }),
  );
  return { name, element, seen };
}

test('values assigned before the element was defined are applied in the order of the inputs, as one change', () => {
  const { name, element, seen } = published((early) =>
    Object.assign(early, { count: 1, userId: 'ann', sendInput: 'hi' }),
  );
  publish(name, {}, () => expect.unreachable());
  document.body.append(element);
  expect(seen).toEqual(['send hi', 'changed userId,count', 'started']);
  expect([element.textContent, element.userId, element.sendInput]).toEqual(['ann', 'ann', undefined]);
});

test('changes of one turn make one pass, equal values none, and a command runs at once every time', async () => {
  const { element, seen } = published();
  document.body.append(element);
  element.count = NaN;
  await expect.poll(() => seen.splice(0)).toContain('changed count');

  element.count = NaN;
  element.userId = 'ann';
  element.setAttribute('user-id', 'bob');
  element.sendInput = element.sendInput = true;
  expect(seen).toEqual(['send true', 'send true']);
  await expect.poll(() => element.textContent).toBe('bob');
  expect(seen.slice(2)).toEqual(['changed userId']);
});

test('events stay on the element, and rest while it is outside the page', () => {
  const { element } = published();
  const heard: unknown[] = [];
  const parent = document.body.appendChild(document.createElement('div'));
  parent.append(element);
  parent.addEventListener('onSent', () => heard.push('bubbled'));
  element.addEventListener('onSent', ({ detail }: CustomEvent) => heard.push(detail));
  element.sendInput = 1;
  element.remove();
  element.sendInput = 2;
  parent.append(element);
  element.sendInput = 3;
  expect(heard).toEqual([1, 3]);
});

test('a move keeps the component; after 10 ms outside a new one starts without the inputs, and draws', () => {
  vi.useFakeTimers();
  const { element, seen } = published((early) => (early.count = 7));
  document.body.append(element);
  element.remove();
  vi.advanceTimersByTime(9);
  document.body.append(element);
  vi.advanceTimersByTime(100);
  expect(seen.splice(0)).toEqual(['changed count', 'started']);

  element.remove();
  vi.advanceTimersByTime(10);
  element.userId = 'carla';
  document.body.append(element);
  expect(seen).toEqual(['destroyed', 'changed userId', 'started']);
  expect([element.count, element.textContent]).toEqual([undefined, 'carla']);
});
