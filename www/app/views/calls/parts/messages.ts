import type { Message } from '../../../core/bus.ts';
import type { JSView } from '../../../core/view/view.ts';

/** By the names of the messages. */
export type Handlers = Record<string, (message: Message) => unknown>;

export function handleMessages(view: JSView, handlers: Handlers): void {
  view.handleMessage((message) => Object.hasOwn(handlers, message.name) && handlers[message.name]!(message));
}
