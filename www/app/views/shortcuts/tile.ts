import { ce, createDiv, setClass } from '../../core/dom/elements.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { reportException } from '../../core/namespace.ts';
import type { BaseContentInterface } from '../../items/base.ts';
import type { ItemOptions, Person } from '../../items/records.ts';
import { makeContent } from '../../items/registry.ts';
import { ShortcutContainer } from '../../items/shortcut/shortcut-container.ts';
import { rowButton } from '../../widgets/row-button.ts';
import { Ferrun } from '../../cloud/index.ts';
import {
  API_VER,
  kindOf,
  kinds,
  pinnedIndex,
  type ShortcutEntry,
  type ShortcutValue,
} from '../../shortcuts/entry.ts';
import { channelOf } from '../../shortcuts/validate.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import { iconElement } from '../../widgets/icon.ts';
import { GROUPS } from '../../store/groups/index.ts';
import type { ChannelRecord } from '../../meet/channels/record.ts';

/** Whom or what a shortcut leads to, where that is more than the shortcut itself says. */
export function targetOf(entry: ShortcutEntry): unknown {
  const { value } = entry;
  switch (kindOf(value)) {
    case kinds.CONTACT:
      return CONTACTS.getContactById(String(value.contactId)) ?? value.contact;
    case kinds.GROUP:
      // A tile learns its name and its members when it is made.
      return [groupOf(entry)?.name, GROUPS.getGroupMembers(Number(value.groupId))].join();
    case kinds.DAVAVA_CHANNEL:
      return channelOf(entry);
    case kinds.FERRUN_STREAM:
      return Ferrun.getConversation(value.convId, true);
    default:
      return undefined;
  }
}

/** The group as it is now. What the shortcut says of it may be old or missing. */
const groupOf = ({ value }: ShortcutEntry) => GROUPS.getGroup(Number(value.groupId)) ?? value.group;

function containerOf(
  entry: ShortcutEntry,
  target: unknown,
  options: ItemOptions,
): ShortcutContainer | undefined {
  switch (kindOf(entry.value)) {
    case kinds.URL:
      return makeContent(entry, 'URL', 'SHORTCUT', options);
    case kinds.SPEED_DIAL:
    case kinds.SPEED_DIAL_EXTERNAL_CONTACT:
      return makeContent(entry, 'SPEED', 'SHORTCUT', options);
    case kinds.GROUP: {
      const group = groupOf(entry);
      return group && makeContent({ group }, 'GROUP', 'SHORTCUT', options);
    }
    case kinds.CONTACT:
      return target ? makeContent(target as Person, 'CONTACT', 'SHORTCUT', options) : undefined;
    case kinds.DAVAVA_CHANNEL:
      return target ? makeContent(target as ChannelRecord, 'STREAM', 'SHORTCUT', options) : undefined;
    case kinds.FERRUN_STREAM:
      return target ? new ShortcutContainer(target as BaseContentInterface, options) : undefined;
    default:
      return undefined;
  }
}

/** All of an entry that shows on its tile, to be compared. */
const lookOf = ({ value, editable, invalid }: ShortcutEntry) =>
  JSON.stringify([{ ...value, index: 0 }, editable !== false, invalid]);

/** The name of what the shortcut leads to. Streams and channels are renamed within their record. */
function nameOf(target: unknown): unknown {
  const { name, binder } = (target ?? {}) as { name?: string } & Partial<ChannelRecord>;
  return binder?.name ?? name;
}

/** One shortcut on the bar. One that can't be shown has a tile all the same, which keeps its place. */
export class Tile {
  readonly element = ce('li', 'sc-outer');
  readonly target: unknown;
  readonly container: ShortcutContainer | undefined;
  entry: ShortcutEntry;
  /** What the user has made of the shortcut and not saved yet. */
  edited: ShortcutValue | undefined;
  private readonly look: string;
  private readonly targetName: unknown;

  constructor(entry: ShortcutEntry, options: ItemOptions) {
    this.entry = entry;
    this.look = lookOf(entry);
    this.target = targetOf(entry);
    this.targetName = nameOf(this.target);
    const canShow = !entry.invalid && (entry.value.version ?? 0) <= API_VER;
    this.container = canShow ? this.draw({ ...options, shortcutEditable: !this.isLocked }) : undefined;
    this.element.role = 'option';
    this.element.tabIndex = -1;
    this.element.hidden = !this.container;
    setClass(this.element, 'hidden-shortcut', !this.container);
    if (!this.container) LOG.d('Shortcuts', `Hiding shortcut ${entry.key}, version ${entry.value.version}`);
  }

  private draw(options: ItemOptions): ShortcutContainer | undefined {
    try {
      const container = containerOf(this.entry, this.target, options);
      container?.createUI(createDiv(this.element, 'sc-inner'));
      this.addCorner();
      return container;
    } catch (error) {
      reportException(error);
      return undefined;
    }
  }

  private addCorner(): void {
    if (this.isLocked) {
      createDiv(this.element, 'sc-locked').append(iconElement('lock'));
      return;
    }
    const button = rowButton('sc-delete');
    button.ariaLabel = Locale.S.Delete;
    button.append(iconElement('close'));
    this.element.append(button);
  }

  get isLocked(): boolean {
    return this.entry.editable === false;
  }

  /** Whether the other tiles move past this one. */
  get isFixed(): boolean {
    return !this.container || pinnedIndex(this.entry) !== undefined;
  }

  get isNamedByUser(): boolean {
    const named: unknown[] = [kinds.URL, kinds.SPEED_DIAL, kinds.SPEED_DIAL_EXTERNAL_CONTACT];
    return named.includes(this.entry.value.type);
  }

  get person(): Person | undefined {
    return this.entry.value.type === kinds.CONTACT ? (this.target as Person | undefined) : undefined;
  }

  /** Whether the entry is the one that the tile was made for, wherever that lies now. */
  stands(entry: ShortcutEntry): boolean {
    return this.entry.key === entry.key && this.look === lookOf(entry);
  }

  /** Whether the tile would look the same if it were made anew for the entry. */
  shows(entry: ShortcutEntry): boolean {
    const target = targetOf(entry);
    return this.stands(entry) && this.target === target && this.targetName === nameOf(target);
  }

  /** Shows another value for the shortcut; without one, what is stored. */
  edit(value?: ShortcutValue): void {
    this.edited = value;
    if (this.isNamedByUser)
      this.container?.updateContent({ ...this.entry, value: value ?? this.entry.value });
  }
}
