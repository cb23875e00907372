import type { Page } from '../../../application/screens.ts';
import type { DropdownLink } from '../../../widgets/menus/dropdown.ts';
import type { Choice, Limits, Look, Row, RowOf } from './rows.ts';
import { isOn } from '../../../core/settings/lookup.ts';
import type { SettingPath } from '../../../core/settings/paths.ts';
import { storeText, switchTo, textOf } from './values.ts';

type More<Kind extends Row['kind'], Field extends keyof RowOf<Kind>> = Look & Pick<RowOf<Kind>, Field>;

interface ToggleOptions extends Look {
  /** The setting that the switch shows and writes. Without one, `onChange` keeps the state. */
  key?: SettingPath;
  /** The state without a key, or while the setting has no value. */
  initial?: boolean;
  onChange?: (isOn: boolean) => unknown;
}

/**
 * Collects the rows of one page from the present settings. Adding a row changes nothing. After every change, all pages
 * are collected again, and the screen is updated.
 */
export class SettingsPage {
  readonly title: string;
  readonly rows: Row[] = [];
  /** Runs each time the page is left. */
  readonly exitCallback: (() => void) | undefined;
  /** Whether the link to the page is disabled: then all its rows are, too. */
  private readonly disabled: boolean;

  constructor(title = '', exitCallback?: () => void, disabled = false) {
    this.title = title;
    this.exitCallback = exitCallback;
    this.disabled = disabled;
  }

  /** The page to which these titles lead, one after the other. */
  find([title, ...deeper]: readonly string[]): SettingsPage | undefined {
    if (title === undefined) return this;
    const link = this.rows.find(
      (row): row is RowOf<'subPage'> => row.kind === 'subPage' && row.label === title,
    );
    return link?.page.find(deeper);
  }

  private add(row: Row): void {
    this.rows.push(this.disabled ? { ...row, disabled: true } : row);
  }

  addHeading(label: string): void {
    this.add({ kind: 'heading', label });
  }

  /** Adds a gap, which ends a group. */
  addBlankOption(): void {
    this.addHeading('');
  }

  /** Adds a link to a page of rows, which the caller fills. */
  addSubPage(
    label: string,
    { exitCallback, ...look }: Look & { exitCallback?: () => void } = {},
  ): SettingsPage {
    const page = new SettingsPage(label, exitCallback, this.disabled || look.disabled);
    this.add({ kind: 'subPage', label, page, ...look });
    return page;
  }

  /** Adds a link to a screen. */
  addViewOption(label: string, leadsTo: Page, more: More<'view', 'keepsStack'> = {}): void {
    this.add({ kind: 'view', label, leadsTo, ...more });
  }

  addOption(
    label: string,
    run: () => unknown,
    more: More<'action', 'value' | 'isDangerous' | 'isOutside'> = {},
  ): void {
    this.add({ kind: 'action', label, run, ...more });
  }

  /** Adds a value that can only be read. */
  addBasicOption(label: string, value: string, explain?: () => void): void {
    this.add({ kind: 'text', label, value, explain });
  }

  /** Adds a row that the caller draws, once. */
  addImageOption(label: string, fill: RowOf<'custom'>['fill']): void {
    this.add({ kind: 'custom', label, fill });
  }

  addSettingsOption(label: string, { key, initial = false, onChange, ...look }: ToggleOptions): void {
    const change = (on: boolean) => {
      if (key) switchTo(key, on);
      return onChange?.(on);
    };
    this.add({ kind: 'toggle', label, checked: key ? isOn(key, initial) : initial, change, ...look });
  }

  /** Adds a choice. A value that is none of the choices leaves its field empty. */
  addSelectOption<Value>(
    label: string,
    value: unknown,
    choices: Choice<Value>[],
    choose: (id: Value) => unknown,
    more: Look & { link?: DropdownLink } = {},
  ): void {
    this.add({ kind: 'select', label, value, choices, choose, ...more });
  }

  addField(label: string, field: Omit<RowOf<'field'>, 'kind' | 'label'>): void {
    this.add({ kind: 'field', label, ...field });
  }

  addStringOption(label: string, key: SettingPath, isMasked = false): void {
    this.addField(label, { type: isMasked ? 'password' : 'text', ...bound(key) });
  }

  addPhoneOption(label: string, key: SettingPath): void {
    this.addField(label, { type: 'tel', ...bound(key) });
  }

  /** Adds a number. `shown` stands in the field while nothing is stored, and isn't stored itself. */
  addNumberOption(label: string, key: SettingPath, shown?: number, limits: Limits = {}): void {
    this.addField(label, { type: 'number', limits, ...bound(key, shown) });
  }
}

function bound(key: SettingPath, shown?: number) {
  return { value: textOf(key) ?? String(shown ?? ''), store: (text: string) => storeText(key, text) };
}

/** Choices whose texts are their values. */
export const asChoices = (names: readonly string[]): Choice<string>[] =>
  names.map((name) => ({ name, id: name }));
