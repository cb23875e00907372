import { installLanguage } from '../../www/app/core/language.ts';
import { ViewUtils } from '../../www/app/core/view-utils.ts';
import { installBrowserHost } from '../../www/host/index.ts';
import { setUp } from '../../www/app/setup.ts';
import { entries, type Entry } from './entries/index.ts';

// Widgets and screens, one by one: the address names the entry, `gallery.html#buttons`.
if (!('Quendar' in window)) installBrowserHost();
setUp();
void installLanguage([navigator.language.replace('-', '_')]).then(show);

const navigation = ViewUtils.createElement('nav', document.body, 'gallery-nav');
const stage = ViewUtils.createElement('main', document.body, 'gallery-stage');
let leave = new AbortController();

for (const { name, title } of entries) {
  const link = ViewUtils.createElement('a', navigation, '', title) as HTMLAnchorElement;
  link.href = `#${name}`;
}
addEventListener('hashchange', show);

function show(): void {
  const name = location.hash.slice(1);
  const entry: Entry | undefined = entries.find((each) => each.name === name) ?? entries[0];
  leave.abort();
  leave = new AbortController();
  stage.replaceChildren();
  for (const link of navigation.querySelectorAll('a')) {
    link.toggleAttribute('aria-current', link.hash === `#${entry?.name}`);
  }
  entry?.show(stage, leave.signal);
}
