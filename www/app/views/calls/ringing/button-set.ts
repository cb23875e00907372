import { addClass } from '../../../core/dom/elements.ts';
import type { Destination } from '../../../server/user/numbers/destination-record.ts';
import type { customButton } from '../../../widgets/custom-button.ts';
import { icon, iconElement, type IconName } from '../../../widgets/icon.ts';

/** What the buttons of a ringing call depend on. */
export interface RingingState {
  /** The phones on which the call can be answered, and the one that a plain press takes. */
  phones: readonly Destination[];
  defaultPhone: Destination | undefined;
  canAnswer: boolean;
  /** The phone's own call is in the way, or an answer is on its way. */
  isAnswerBlocked: boolean;
  isAnswering: boolean;
  isDeclineBlocked: boolean;
  /** The user calls with the softphone, and that doesn't ring. */
  isSoftphoneUnavailable: boolean;
  isSoftphone: boolean;
  isACD: boolean;
  canChatBack: boolean;
}

export interface RingingActions {
  answer(phone?: Destination): void;
  decline(): void;
  chatBack(): void;
}

/** One of the ways in which a ringing call's buttons are laid out. */
export interface ButtonSet {
  update(state: RingingState): void;
  /** Closes the menus that were opened for a call. */
  closeMenus?(): void;
  end?(): void;
}

/** Gives a round button its icon and its colour. The result changes the icon. */
export function dress(button: customButton, image: IconName, className: string) {
  const picture = iconElement(image);
  button.content.prepend(picture);
  addClass(button.wrapper, className);
  return (shown: IconName) => void (picture.className = icon(shown));
}
