import { html } from 'lit/html.js';
import { draw } from '../../../core/draw.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale, type TextKey } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { nullFunc } from '../../../core/namespace.ts';
import type { HotkeyEntry } from '../../../core/input/hotkeys.ts';
import { slots } from '../../../core/slots.ts';
import { alt } from '../../../core/tracing/usage-metrics.ts';
import type { JSView } from '../../../core/view/view.ts';
import { drawEmptyPage } from '../../parts/empty-page.ts';
import { pageBody } from './frame.ts';

/** The hot keys of a desktop's host. A press on one records another sequence for it. */
export function viewhotkeyOptions(view: JSView): void {
  kivo.logCheckpoint(alt.checkpoint.ViewHotkeyOptions);
  const body = pageBody(view, Locale.S.HotkeyTitle);
  const record = (id: string) => Promise.resolve(slots.HOTKEY?.recordHotkey?.(id)).then(fill, nullFunc);
  const row = ([id, entry]: [string, HotkeyEntry]) =>
    html`<li>
      <button type="button" class="settings-row" @tap=${() => record(id)}>
        <span class="settings-label hotkey-title">${Locale.S[`HotkeyName_${id}` as TextKey]}</span>
        <span class="settings-value hotkey-sequence">${sequenceOf(entry)}</span>
      </button>
    </li>`;

  function fill(): void {
    const hotkeys = Object.entries(slots.HOTKEY?.hotkeyData ?? {}).filter(([, { hide }]) => !hide);
    const custom = hotkeys.filter(([, { sequence }]) => sequence).map(([id]) => id);
    LOG.d('hotkeys', `Hotkey settings opened, shortcuts with custom sequences: ${custom.join()}`);
    if (hotkeys.length === 0) return drawEmptyPage(body, 'shortcut', Locale.S.HotkeyNone, '');
    draw(
      body,
      html`<section class="settings-group">
        <ul>
          ${hotkeys.map(row)}
        </ul>
      </section>`,
    );
  }
  fill();
}

function sequenceOf({ sequence, defaultSequence, ignoredDefault }: HotkeyEntry): unknown {
  const inForce = sequence || (!ignoredDefault && defaultSequence);
  return inForce ? slots.HOTKEY?.formatSequence?.(inForce) : Locale.S.HotkeyNotSet;
}
