/** The effects since the last press, and when the page has last changed, in ms. */
export const seen = { effects: [] as string[], changedAt: 0 };

/** Attributes whose changes nobody notices. */
const SILENT = ['tabindex', 'id', 'aria-labelledby', 'aria-describedby'];
/** Parts of the page that change by themselves. */
const RESTLESS =
  '.tooltip-container, .call-timer, .user-stat, .user-photo-large, .first-line-primary, .second-line-primary';
/** The class of this element depends on the free space, which other things change. */
const LAYOUT = '.home';
/** The app also sends requests without a press. */
const ASKS = 'asks a server';
const SENDS = 'sends to a server';
const ENOUGH = 20;

export function note(effect: string): void {
  seen.changedAt = performance.now();
  if (seen.effects.length < ENOUGH) seen.effects.push(effect);
}

/** Whether there was an effect that the user notices. */
export const isAnswered = (): boolean => seen.effects.some((effect) => effect !== ASKS && effect !== SENDS);

/** The number of listeners on each element, by event. */
const listeners = new WeakMap<EventTarget, Record<string, number>>();
export const hears = (element: Element, name: string): number => listeners.get(element)?.[name] ?? 0;

/** Records what the app does to the page, the servers and the browser. Must be called before the app's scripts run. */
export function overhear(): void {
  countListeners();
  watch(window, 'fetch', () => ASKS);
  watch(XMLHttpRequest.prototype, 'send', () => ASKS);
  watch(WebSocket.prototype, 'send', () => SENDS);
  watch(window, 'open', (address) => `opens ${address}`);
  // A click on a link outside of the page opens a tab.
  watch(HTMLAnchorElement.prototype, 'click', () => 'follows a link');
  watch(HTMLMediaElement.prototype, 'play', () => 'plays');
  watch(Clipboard.prototype, 'writeText', () => 'copies');
  for (const name of ['input', 'change', 'scroll'])
    window.addEventListener(name, () => note(name), { capture: true });
  window.addEventListener('click', stayInApp);
  new MutationObserver((records) => {
    for (const { target, type, attributeName } of records) {
      const element = target instanceof Element ? target : target.parentElement;
      if (SILENT.includes(attributeName ?? '') || element?.closest(RESTLESS)) continue;
      if (type === 'attributes' && element?.matches(LAYOUT)) continue;
      note(`${type} ${attributeName ?? ''} ${element?.className || element?.tagName}`);
    }
  }).observe(document, { subtree: true, childList: true, attributes: true, characterData: true });
}

function countListeners(): void {
  const { addEventListener } = EventTarget.prototype;
  EventTarget.prototype.addEventListener = function (this: EventTarget | undefined, ...args) {
    const [target, name] = [this ?? window, args[0]];
    const counts = listeners.get(target) ?? {};
    listeners.set(target, { ...counts, [name]: (counts[name] ?? 0) + 1 });
    Reflect.apply(addEventListener, target, args);
  };
}

function watch<Owner, Name extends keyof Owner>(
  owner: Owner,
  name: Name,
  what: (...args: unknown[]) => string,
): void {
  const native = owner[name] as Function;
  const noted = function (this: unknown, ...args: unknown[]) {
    note(what(...args));
    return Reflect.apply(native, this, args);
  };
  owner[name] = noted as Owner[Name];
}

/** Prevents links and file choosers from leading out of the app. */
function stayInApp(event: MouseEvent): void {
  const way = (event.target as Element).closest?.('a[href]:not([href="#"]), input[type=file]');
  if (!way || event.defaultPrevented) return;
  event.preventDefault();
  note(way instanceof HTMLAnchorElement ? `leads to ${way.href}` : 'asks for a file');
}
