import { getContactsFromParticipants } from '../../../chat/participants.ts';
import { contactName } from '../../../chat/texts.ts';
import { Locale } from '../../../core/locale.ts';
import { format } from '../../../core/namespace.ts';

function typingText(names: readonly string[]): string {
  const { XIsTyping, XAreTyping, DavavaStatusInviteAnd, SeveralPeopleAreTyping } = Locale.S;
  if (names.length > 2) return SeveralPeopleAreTyping;
  return names.length
    ? format(names.length > 1 ? XAreTyping : XIsTyping, names.join(DavavaStatusInviteAnd))
    : '';
}

/** Says who is writing now. */
export class TypingLine {
  private readonly element: HTMLElement;
  private logins: string[] = [];

  constructor(element: HTMLElement) {
    this.element = element;
  }

  set(login: string, isTyping: boolean): void {
    if (isTyping && !this.logins.includes(login)) this.logins.push(login);
    this.keep((other) => isTyping || other !== login);
  }

  /** Removes those who have gone: they can't say that they have stopped. */
  keep(isStillThere: (login: string) => boolean): void {
    this.logins = this.logins.filter(isStillThere);
    const text = typingText(getContactsFromParticipants(this.logins).map((contact) => contactName(contact)));
    if (text !== this.element.textContent) this.element.textContent = text;
  }
}
