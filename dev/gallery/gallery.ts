import { onSize } from '../../www/app/core/view/layout.ts';
import { ce, createDiv } from '../../www/app/core/dom/elements.ts';
import { installLanguage } from '../../www/app/core/language.ts';
import { ViewUtils } from '../../www/app/core/view/view-utils.ts';
import { kivo } from '../../www/app/core/kivo.ts';
import { setUp } from '../../www/app/setup.ts';
import { installBrowserHost } from '../../www/host/index.ts';
import { groups, type Entry } from './entries/index.ts';

// Widgets and screens, one by one: the address names the entry, `gallery.html#dialogs`.
if (!('Quendar' in window)) installBrowserHost();
setUp();
const languages = new URLSearchParams(location.search).get('lang') ?? navigator.language.replace('-', '_');
void installLanguage([languages]).then(() => setTimeout(open));

let leave = new AbortController();

/** The gallery lives in the app's main area, under its input and its layout modes. */
function open(): void {
  const frame = createDiv(ViewUtils.mainDiv, 'gallery');
  const navigation = ce('nav', 'gallery-nav', '', frame);
  const stage = ce('main', 'gallery-stage', '', frame);
  createDiv(navigation, 'gallery-name', 'Dravix');
  addLanguageChoice(navigation);
  for (const [title, entries] of Object.entries(groups)) {
    ce('h2', '', title, navigation);
    for (const entry of entries) ce('a', '', entry.title, navigation).href = `#${entry.name}`;
  }
  // Replaces the present step in the history: for a new one, the app would handle the way back.
  navigation.addEventListener('click', (event) => {
    if (!(event.target instanceof HTMLAnchorElement)) return;
    event.preventDefault();
    history.replaceState(history.state, '', event.target.hash);
    show(navigation, stage);
  });

  kivo.app.initEventHandlers();
  const resize = () => onSize(innerWidth, innerHeight);
  addEventListener('resize', resize);
  resize();
  addEventListener('hashchange', () => show(navigation, stage));
  show(navigation, stage);
}

/** A choice loads the page again, as a page keeps the language with which it started. */
function addLanguageChoice(navigation: HTMLElement): void {
  const { locales } = globalThis as unknown as { locales: readonly string[] };
  const names = new Intl.DisplayNames('en', { type: 'language' });
  const choice = ce('select', 'gallery-language', '', navigation);
  choice.ariaLabel = 'Language';
  for (const code of locales) {
    choice.add(new Option(names.of(code.replace('_', '-')), code, false, code === kivo.appLang));
  }
  choice.addEventListener('change', () => (location.search = `?lang=${choice.value}`));
}

function show(navigation: HTMLElement, stage: HTMLElement): void {
  const entries: Entry[] = Object.values(groups).flat();
  const entry = entries.find(({ name }) => `#${name}` === location.hash) ?? entries[0]!;
  leave.abort();
  leave = new AbortController();
  stage.replaceChildren();
  stage.scrollTop = 0;
  for (const link of navigation.querySelectorAll('a')) {
    const isCurrent = link.hash === `#${entry.name}`;
    link.ariaCurrent = isCurrent ? 'page' : null;
    if (isCurrent) link.scrollIntoView({ block: 'nearest', inline: 'center' });
  }
  entry.show(stage, leave.signal);
}
