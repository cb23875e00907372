import type { PropertyDeclarations } from 'lit';
import { BaseElement } from '../../elements/base.ts';
import { markLongWords } from '../message-item/look/words.ts';
import type { Report } from '../message-item/acts/delete.ts';
import type { ItemView } from '../message-item/view.ts';
import type { Message } from '../records/message.ts';

/** What a card may ask of its item and the view. A card in a preview has no host, and its buttons do nothing. */
export interface CardHost {
  readonly view: ItemView;
  /** Aborted when the message has left the page. */
  readonly signal: AbortSignal;
  message(): Message;
  senderName(): string;
  /** Adds the user's reaction, and never removes one. */
  react(reaction: string): unknown;
  report: Report;
  /** The card has new controls, which belong in the item's keyboard order. */
  drawn(): void;
}

/** A card that keeps something of its own: a loaded file, a player, a renderer. */
export class BaseCardComponent extends BaseElement {
  static override properties: PropertyDeclarations = {
    host: { attribute: false },
    isOffline: { attribute: false },
  };

  declare host: CardHost | undefined;
  declare isOffline: boolean | undefined;
  #ended = new AbortController();

  /** Aborted when the card has left the page for good. */
  protected get signal(): AbortSignal {
    return this.#ended.signal;
  }

  protected override gone(): void {
    this.#ended.abort();
  }

  protected override updated(): void {
    markLongWords(this);
    this.host?.drawn();
  }
}
