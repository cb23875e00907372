import { html, nothing } from 'lit/html.js';
import { classMap } from 'lit/directives/class-map.js';
import { ref } from 'lit/directives/ref.js';
import { repeat } from 'lit/directives/repeat.js';
import { draw } from '../../../core/draw.ts';
import { Locale } from '../../../core/locale.ts';
import { icon } from '../../../widgets/icon.ts';
import { fieldControl, selectControl, toggleControl, type Act, type Control } from './controls.ts';
import type { Row, RowOf } from './rows.ts';

export type Link = RowOf<'subPage' | 'view'>;
type WithControl = RowOf<'toggle' | 'select' | 'field' | 'custom'>;

interface Hands {
  act: Act;
  follow(link: Link, origin: HTMLElement): void;
  signal: AbortSignal;
}

/** Draws rows in their groups. A row keeps its elements from one drawing to the next. */
export class SettingsList {
  private readonly container: HTMLElement;
  private readonly hands: Hands;
  /** The rows' widgets, by the rows' elements. */
  private readonly controls = new Map<Element, Control<WithControl>>();

  constructor(container: HTMLElement, hands: Hands) {
    this.container = container;
    this.hands = hands;
  }

  show(rows: readonly Row[]): void {
    const drawGroup = ({ heading, members }: Group) =>
      html`<section class="settings-group" aria-label=${heading || nothing}>
        ${heading ? html`<h2>${heading}</h2>` : nothing}
        <ul>
          ${repeat(members, keyOf, (row) => html`<li>${this.drawRow(row)}</li>`)}
        </ul>
      </section>`;
    draw(
      this.container,
      repeat(groupsOf(rows), ({ members }) => keyOf(members[0]!), drawGroup),
    );
    for (const element of this.controls.keys()) if (!element.isConnected) this.controls.delete(element);
  }

  elementOf({ label }: Row): HTMLElement | undefined {
    const rows = this.container.querySelectorAll<HTMLElement>('.settings-row');
    return [...rows].find(({ dataset }) => dataset.label === label);
  }

  /** Leaves the page, which stores what was typed. */
  leave(): void {
    for (const control of this.controls.values()) control.leave?.();
  }

  private drawRow(row: Row): unknown {
    if (row.kind === 'heading') return nothing;
    if (row.kind === 'text') return textRow(row);
    const isButton = row.kind === 'action' || row.kind === 'view' || row.kind === 'subPage';
    return isButton ? this.buttonRow(row) : this.controlRow(row);
  }

  private buttonRow(row: Link | RowOf<'action'>): unknown {
    const press = ({ currentTarget }: Event) => {
      if (row.disabled) row.onRefused?.();
      else if (row.kind === 'action') this.hands.act(row.run);
      else this.hands.follow(row, currentTarget as HTMLElement);
    };
    const value = row.kind === 'action' ? row.value : undefined;
    return html`<button
      type="button"
      class=${classesOf(row)}
      data-label=${row.label}
      aria-disabled=${row.disabled ? 'true' : nothing}
      @tap=${press}
      @release=${press}
    >
      ${labelOf(row)} ${value ? html`<span class="settings-value">${value}</span>` : nothing}
      ${row.kind !== 'action' || value ? html`<span class=${icon('chevron-right')}></span>` : nothing}
      ${row.kind === 'action' && row.isOutside ? html`<span class=${icon('open')}></span>` : nothing}
    </button>`;
  }

  private controlRow(row: WithControl): unknown {
    const press = ({ currentTarget, target }: Event) => {
      const isOnControl = (target as Element).closest('.settings-control > *');
      if (row.disabled) row.onRefused?.();
      else if (!isOnControl) this.controls.get(currentTarget as Element)?.press();
    };
    // A widget keeps its taps to itself, also when it is disabled.
    return html`<div
      class=${classesOf(row)}
      data-label=${row.label}
      aria-disabled=${row.disabled ? 'true' : nothing}
      @tap=${{ handleEvent: press, capture: true }}
    >
      ${row.kind === 'custom' ? nothing : labelOf(row)}
      <div
        class="settings-control"
        ${ref((host) => host && this.showControl(host as HTMLElement, row))}
      ></div>
    </div>`;
  }

  private showControl(host: HTMLElement, row: WithControl): void {
    const element = host.parentElement!;
    if (!this.controls.has(element)) this.controls.set(element, this.makeControl(host, row));
    this.controls.get(element)!.show(row);
  }

  private makeControl(host: HTMLElement, row: WithControl): Control<WithControl> {
    const { act, signal } = this.hands;
    if (row.kind === 'toggle') return toggleControl(host, row, act);
    if (row.kind === 'select') return selectControl(host, row, act);
    if (row.kind === 'field') return fieldControl(host, row, act);
    row.fill(host, signal);
    return { show() {}, press() {} };
  }
}

interface Group {
  heading: string;
  members: Row[];
}

function groupsOf(rows: readonly Row[]): Group[] {
  const groups: Group[] = [{ heading: '', members: [] }];
  for (const row of rows) {
    if (row.kind === 'heading') groups.push({ heading: row.label, members: [] });
    else groups.at(-1)!.members.push(row);
  }
  return groups.filter(({ members }) => members.length > 0);
}

const keyOf = ({ kind, label }: Row): string => `${kind} ${label}`;

function classesOf(row: Row): unknown {
  return classMap({
    'settings-row': true,
    [`settings-${row.kind}-row`]: true,
    indented: Boolean(row.indented),
    disabled: Boolean(row.disabled),
    dangerous: row.kind === 'action' && Boolean(row.isDangerous),
  });
}

function labelOf(row: Row): unknown {
  return html`${row.icon ? html`<span class=${`settings-icon ${icon(row.icon)}`}></span>` : nothing}
    <span class="settings-label">
      ${row.label}${row.description ? html`<small>${row.description}</small>` : nothing}
    </span>`;
}

function textRow(row: RowOf<'text'>): unknown {
  return html`<div class=${classesOf(row)}>
    ${labelOf(row)}
    <span class="settings-value selectable-text">${row.value}</span>
    ${row.explain ? infoButton(row.explain) : nothing}
  </div>`;
}

export function infoButton(explain: () => void): unknown {
  return html`<button type="button" class="settings-info" aria-label=${Locale.S.Info2} @tap=${explain}>
    <span class=${icon('info')}></span>
  </button>`;
}
