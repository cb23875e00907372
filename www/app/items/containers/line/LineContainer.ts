import type { imageBlock } from '../../../views/widgets/image-block.ts';
import type { BaseContentInterface } from '../../base.ts';
import type { ItemOptions, Person, PresenceEvent, SelectInfo } from '../../records.ts';

/** The standard row of a list. */
export declare class LineContainer<Content extends BaseContentInterface = BaseContentInterface> {
  readonly contentObject: Content;
  readonly options: ItemOptions;
  /** What the row fills. */
  readonly cont: HTMLElement;
  readonly origin: { el: HTMLElement | null };
  imageBlock: imageBlock | undefined;

  constructor(content: Content, options?: ItemOptions);
  createUI(element: HTMLElement): void;
  fill(): void;
  /** Asks for the texts anew, and with the flag for the picture too. */
  setInformation(withPicture?: boolean): void;
  updateContent(record: unknown): void;
  setContact(contact: Person | null): void;
  /** The user picked the row: its content opens what it stands for. */
  onSelect(info?: SelectInfo): unknown;
  updateInformationStyling(): void;
  renameItem(): void;
  /** Without a mode, into the other one. */
  editModeToggled(mode?: boolean): void;
  greyOut(question: 'existsOnHome' | 'getIsMember'): void;
  isSelectable(): boolean;
  /** Redraws what presence changes, when it is that of the row's person. */
  onVorlPresence(event: PresenceEvent): void;
  updatePresence(event: PresenceEvent): void;
  updateSecureState(): void;
}
