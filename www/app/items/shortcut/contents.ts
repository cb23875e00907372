import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { openUrl } from '../../core/text/addresses.ts';
import type { ShortcutEntry, ShortcutValue } from '../../shortcuts/entry.ts';
import { CustomContextMenuOptions } from '../../widgets/menus/context-menu-options.ts';
import { BaseContentInterface } from '../base.ts';
import type { ContextAction, ItemImage, SelectInfo } from '../records.ts';
import { UpdateShortcutDialog } from './update-dialog.ts';
import { PHONE_UI } from '../../calls/dial/phone-ui.ts';
import { removeShortcut } from './remove.ts';

const noteUse = () => kivo.logCheckpoint(alt.checkpoint.ShortcutUsed);

/** A speed dial or a web link: it exists only as a shortcut, under a name that the user gave it. */
abstract class NamedShortcut extends BaseContentInterface {
  declare item: ShortcutEntry;
  shortcut!: ShortcutValue;

  constructor(record: ShortcutEntry | ShortcutValue) {
    super();
    this.initialise(record);
  }

  override initialise(record: ShortcutEntry | ShortcutValue): void {
    this.item = record as ShortcutEntry;
    this.shortcut = 'value' in record ? record.value : record;
    this.number = this.shortcut.phone;
  }
  override updateContent(record: ShortcutEntry): null {
    this.initialise(record);
    return null;
  }

  override getFirstLinePrimaryContent(): string {
    return String(this.shortcut.name ?? '');
  }
  override supportsContextMenu(): boolean {
    return true;
  }

  protected abstract get mainAction(): ContextAction;

  override getCommunicationActionFunctions(info?: SelectInfo): ContextAction[] {
    const { edit, remove } = CustomContextMenuOptions;
    const disabled = kivo.app.launchedWithoutServer || Boolean(info?.disabled);
    return [
      this.mainAction,
      { optionType: edit, label: Locale.S.Edit, icon: 'edit', disabled, fn: () => this.renameItem() },
      { optionType: remove, label: Locale.S.Delete, icon: 'delete', disabled, fn: () => this.deleteItem() },
    ];
  }

  override renameItem(): unknown {
    return new UpdateShortcutDialog(this.item);
  }
  override deleteItem(): unknown {
    return removeShortcut(this.item);
  }
}

/** A number that one tap dials. */
export class SpeeddialContent extends NamedShortcut {
  override getImageUrl(): Promise<ItemImage> {
    return Promise.resolve('call-filled');
  }
  override getContainerClasses(): string {
    return 'shortcut-number';
  }
  override hasShortcutFirstLineContent(): boolean {
    return true;
  }
  override getFirstLineSecondaryContent(): string {
    // Only the number before the first pause is shown: what follows may be a PIN.
    return String(this.number ?? '').split(',')[0]!;
  }

  protected get mainAction(): ContextAction {
    return {
      optionType: CustomContextMenuOptions.call,
      label: Locale.S.CallNow,
      icon: 'call',
      disabled: kivo.app.launchedWithoutInternet,
      fn: () => this.startCall(),
    };
  }

  override selectHandler(): void {
    this.startCall();
  }
  override startCall(): void {
    if (!this.number) return;
    PHONE_UI.overrideDefaultCall(String(this.number), null, PHONE_UI.PSP_AUDIO, { onCallMade: noteUse });
  }
}

/** A web page that one tap opens. */
export class UrlContent extends NamedShortcut {
  override getImageUrl(): Promise<ItemImage> {
    return Promise.resolve('globe');
  }
  override getContainerClasses(): string {
    return 'shortcut-link';
  }
  override hasShortcutFirstLineContent(): boolean {
    return true;
  }
  override getFirstLineSecondaryContent(): string {
    return String(this.shortcut.address ?? '').replace(/^https?:\/\/([^/]*@)?|\/.*$/gi, '');
  }

  protected get mainAction(): ContextAction {
    const { openURL } = CustomContextMenuOptions;
    return { optionType: openURL, label: Locale.S.GoToURL, icon: 'open', fn: () => this.selectHandler() };
  }

  override selectHandler(): void {
    const { address } = this.shortcut;
    if (!address) return;
    openUrl(encodedOnce(String(address)));
    noteUse();
  }
}

/** Encodes an address, unless there is an escape in it: then that has been done. */
export function encodedOnce(address: string): string {
  return /%[\da-f]{2}/i.test(address) ? address : encodeURI(address);
}

/** Stands in the search's list while the directories of other companies are asked. */
export class LoadingContent extends BaseContentInterface {
  override getFirstLinePrimaryContent(): string {
    return Locale.S.LoadingExternalContacts;
  }
  override getImageUrl(): Promise<ItemImage> {
    return Promise.resolve({ spinner: true });
  }
  override getFirstLinePrimaryContentClasses(): string {
    return 'first-line-primary vertically-centred';
  }
}
