import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { copyText } from '../../core/dom/page.ts';
import { condenseMatches } from '../../core/text/search.ts';
import { isBasicUser } from '../../server/user/rights.ts';
import { isUnpublished } from '../../core/text/unpublished-numbers.ts';
import { CustomContextMenuOptions } from '../../widgets/menus/context-menu-options.ts';
import type { Icon } from '../../widgets/icon.ts';
import { BaseContentInterface } from '../base.ts';
import type { ContextAction, Person } from '../records.ts';
import { hasChatService, isCloudChat } from './quick-launch.ts';

export const [HEADING, PHONE, EMAIL, CHAT, GROUP] = [0, 1, 2, 3, 4] as const;

/** One of a contact's numbers, addresses or groups, or a heading above them. */
export interface ContactInformationItem {
  /** 0 heading, 1 phone number, 2 e-mail address, 3 chat address, 4 group. */
  type: typeof HEADING | typeof PHONE | typeof EMAIL | typeof CHAT | typeof GROUP;
  data?: unknown;
  /** The key under which a search has marked what it found. */
  identifier?: string;
  name?: string | null;
  address?: string | null;
  /** The action is missing while there is nothing that the button could do. */
  button?: { text?: string | null; image: Icon; action?: (() => void) | undefined } | null;
  /** The prefix for the extensions of the contact's node, and how it is written before the number. */
  pni?: { number: string; bracketed: string };
  unpublished?: boolean;
}

export interface ContactInformation {
  item: ContactInformationItem;
  contact: Person | null;
}

export class ContactInformationContent extends BaseContentInterface {
  declare contact: Person | null;
  declare item: ContactInformationItem;

  constructor({ item, contact }: ContactInformation) {
    super();
    this.item = item;
    this.contact = contact;
  }

  getElementType(): string {
    return 'ContactInfo';
  }

  override getFirstLinePrimaryContent(): string | null {
    return this.item.name ?? null;
  }
  override getFirstLineSecondaryContent(): string {
    return this.item.address ?? '';
  }
  /** The icon of the line's button. */
  override getImageUrl(): string {
    return this.item.button?.image ?? '';
  }
  override getContainerClasses(): string {
    return this.item.type === HEADING ? 'vrl-li-head' : 'vrl-li';
  }

  private get isPrivate(): boolean {
    const { unpublished, address } = this.item;
    return Boolean(unpublished) || isUnpublished(address ?? '');
  }

  override getCommunicationActionFunctions(): ContextAction[] {
    const { button, type } = this.item;
    if (!button) return [];
    const { Call, DefaultEmailField, Chat } = Locale.S;
    const { call, email, chat } = CustomContextMenuOptions;
    const fn = () => button.action?.();
    const isDead = !button.action;
    switch (type) {
      case PHONE:
        return [
          {
            optionType: call,
            label: Call,
            icon: 'call',
            disabled: isDead || kivo.app.launchedWithoutInternet || this.isPrivate,
            fn,
          },
        ];
      case EMAIL:
        return [{ optionType: email, label: DefaultEmailField, icon: 'mail', fn }];
      case CHAT: {
        if (isCloudChat() && isBasicUser()) return [];
        const disabled = isDead || !hasChatService();
        return [{ optionType: chat, label: Chat, icon: 'chat', disabled, fn }];
      }
      default:
        return [];
    }
  }

  override getContextualActionFunctions(): ContextAction[] {
    if (this.item.type === GROUP) return [];
    const fn = () => copyText(this.item.address);
    const { copy } = CustomContextMenuOptions;
    return [{ optionType: copy, label: Locale.S.Copy, icon: 'copy', disabled: this.isPrivate, fn }];
  }

  /** The ranges in which a search has matched the address, shifted by a prefix that is shown in brackets. */
  override getHighlightedSection(): number[] {
    const { identifier = '', address, pni } = this.item;
    const marks = Object.values(this.contact?.highlightSection?.[identifier] ?? {});
    const inside = pni ? pni.bracketed.indexOf(pni.number) : 0;
    const behind = pni ? pni.bracketed.length - pni.number.length : 0;
    const length = pni?.number.length ?? 0;
    const boundaries = condenseMatches(marks).flatMap(({ start, end }) => [
      start + (start < length ? inside : behind),
      end + (end <= length ? inside : behind),
    ]);
    return [0, ...boundaries, address?.length ?? 0];
  }
}
