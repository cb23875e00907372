import type { Page } from '../../../application/screens.ts';
import type { DropdownLink } from '../../../widgets/menus/dropdown.ts';
import type { IconName } from '../../../widgets/icon.ts';
import type { SettingsPage } from './page.ts';

/** What every row may have. */
export interface Look {
  /** Grey, and without effect. */
  disabled?: boolean;
  /** Called when a disabled row is pressed all the same, to say why. */
  onRefused?: () => void;
  icon?: IconName;
  /** Whether the row belongs to the one above it. */
  indented?: boolean;
  /** A second line below the label. */
  description?: string;
}

export interface Choice<Value = unknown> {
  name: string;
  id: Value;
}

/** The limits of a number, both allowed. */
export interface Limits {
  min?: number;
  max?: number;
}

type Control =
  | { kind: 'heading' }
  | { kind: 'subPage'; page: SettingsPage }
  | { kind: 'view'; leadsTo: Page; keepsStack?: boolean }
  | { kind: 'action'; run: () => unknown; value?: string; isDangerous?: boolean; isOutside?: boolean }
  | { kind: 'text'; value: string; explain?: () => void }
  | { kind: 'toggle'; checked: boolean; change: (isOn: boolean) => unknown }
  | { kind: 'select'; value: unknown; choices: Choice[]; choose(id: unknown): unknown; link?: DropdownLink }
  | {
      kind: 'field';
      type: 'text' | 'password' | 'tel' | 'number';
      value: string;
      /** Stores what was typed. The result false says that it was not stored. */
      store: (text: string) => unknown;
      limits?: Limits;
      placeholder?: string;
    }
  | { kind: 'custom'; fill: (element: HTMLElement, signal: AbortSignal) => void };

/** A line of a settings page, as data. A heading begins a group; one without a label is only a gap. */
export type Row = { label: string } & Look & Control;
export type RowOf<Kind extends Row['kind']> = Extract<Row, { kind: Kind }>;

/** Whether the text is a whole number within the limits. */
export function isWithin(text: string, { min = 0, max = Infinity }: Limits = {}): boolean {
  return /^\d+$/.test(text) && Number(text) >= min && Number(text) <= max;
}
