import type { App } from '../desk.ts';

declare const app: App;

/** Elements that take all input while they are open. */
export const LAYERS = 'dialog:modal, .fullscreenblocker, .contextmenu-blocker';
export const FLOATING = `${LAYERS}, dialog[open], [popover]`;

interface ViewTree {
  name: string;
  container: Element;
  subViews: readonly ViewTree[];
}

let views = new Map<Element, string>();
/** The press that has opened each menu, which serves as the menu's name. */
const layers = new WeakMap<Element, string>();
let names = /$^/g;
export const last = { press: '' };

/** Replaces these names in texts, so that texts that differ only in them count as the same. */
export function generalise(people: string[]): true {
  names = new RegExp(`\\b(${people.join('|')})\\b`, 'g');
  return true;
}

export const general = (text: string): string =>
  text
    .replace(names, '*')
    .replace(/[\d:.,]*\d/g, '#')
    .replace(/\s+/g, ' ')
    // The count at the end, which comes and goes.
    .replace(/ # ?$/, '')
    .trim()
    .slice(0, 60);

export function readViews(): void {
  views = new Map();
  const read = ({ name, container, subViews }: ViewTree) => {
    views.set(container, name);
    subViews.forEach(read);
  };
  if (app.kivo.app.mainView) read(app.kivo.app.mainView);
}

const titleOf = (area: Element | null) => general(area?.querySelector('h1, h2')?.textContent ?? '');

/** The page, menu or dialog to which the element belongs. */
export function areaOf(element: Element): string {
  for (let at: Element | null = element; at; at = at.parentElement) {
    const view = views.get(at);
    // The pages of the settings share one view, so their titles are needed.
    if (view === 'settingsgeneral') return `${view} "${titleOf(at.closest('.view-with-header, .subpage'))}"`;
    if (view) return view;
    if (at.matches('.toast-stack')) return 'toasts';
    // These menus are on the page before a press opens them.
    if (at.matches('.message-options, .more-options')) return 'menu of a message';
    if (!at.matches(FLOATING)) continue;
    const title = at.matches('dialog') && titleOf(at);
    if (!layers.has(at)) layers.set(at, title ? `dialog "${title}"` : `menu of ${last.press}`);
    return layers.get(at)!;
  }
  return 'the window';
}
