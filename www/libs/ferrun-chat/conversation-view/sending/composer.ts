import type { Cite } from '../../records/message.ts';

/** What the view asks of the place in which the user writes. Only a change of conversation takes a draft away. */
export interface Composer {
  /** As it would go out. */
  readonly text: string;
  readonly quote: Cite | undefined;
  /** The footer's template. */
  draw(): unknown;
  append(text: string): void;
  setQuote(cite: Cite | undefined): void;
  focus(caret?: 'start' | 'end'): void;
  clear(): void;
  /** The view leaves a conversation, or ends. The id is empty when it showed none. */
  leave(conversationId: string): void;
  enter(conversationId: string): void;
}
