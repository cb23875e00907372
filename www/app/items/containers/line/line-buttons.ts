import { isEqual } from 'es-toolkit';
import { createDiv } from '../../../core/dom/elements.ts';
import { handleClick } from '../../../core/dom/events.ts';
import { changes } from '../../../core/input/late-press.ts';
import { Locale } from '../../../core/locale.ts';
import { addSpinner } from '../../../core/dom/spinners.ts';
import { icon, type IconName } from '../../../widgets/icon.ts';
import { handlePress } from '../../../widgets/press.ts';
import { rowButton } from '../../../widgets/row-button.ts';
import { answers, type BaseContentInterface } from '../../base.ts';
import type { LineContainer } from './line-container.ts';

type MakeButton = (content: BaseContentInterface) => HTMLElement;

const makers = {
  end: (content) => {
    const end = () => answers(content, 'endMeet') && content.endMeet();
    return textButton(Locale.S.DavavaInlineEndButton.toUpperCase(), end);
  },
  rejectRequest: (content) =>
    roundButton('close', Locale.S.Reject, () => answers(content, 'rejectRequest') && content.rejectRequest()),
  acceptRequest: (content) =>
    roundButton('check', Locale.S.Accept, () => answers(content, 'acceptRequest') && content.acceptRequest()),
  transfer: (content) => roundButton('transfer', Locale.S.Transfer, () => content.doTransfer()),
  conference: (content) => roundButton('conference', Locale.S.AddToConference, () => content.doConference()),
} satisfies Record<string, MakeButton>;

export type LineButton = keyof typeof makers | 'accept';

/** The buttons that the content asks for. An invitation, or a meeting that can be ended, comes before a request. */
export function wantedButtons(content: BaseContentInterface): LineButton[] {
  const wanted: LineButton[] = [];
  if (content.shouldMeetEnd()) wanted.push('end');
  if (content.requiresAcceptButton()) wanted.push('accept');
  if (wanted.length > 0) return wanted;
  if (content.requiresRejectCircularButton()) wanted.push('rejectRequest');
  if (content.requiresAcceptCircularButton()) wanted.push('acceptRequest');
  return wanted;
}

/** The buttons of a row. They stand in place of its times and of its quick actions. */
export class LineButtons {
  private readonly row: LineContainer;
  private readonly made: Partial<Record<keyof typeof makers, HTMLElement>> = {};
  private accept: HTMLElement | undefined;
  /** Whether the work that the accept button has begun is under way. */
  private isAccepting = false;
  private isListening = false;
  private shown: readonly LineButton[] = [];

  constructor(row: LineContainer) {
    this.row = row;
  }

  get isEmpty(): boolean {
    return this.shown.length === 0;
  }

  /** Shows these buttons. Those that were there before stay the same elements, as they may be at work. */
  show(wanted: readonly LineButton[]): void {
    if (wanted.includes('accept') && !this.isAccepting) this.resetAccept();
    if (isEqual(wanted, this.shown)) return;
    const place = this.row.place('buttons');
    // A press on a button must not also press the row.
    if (!this.isListening) handleClick(place, (event) => event.stopPropagation());
    this.isListening = true;
    const elementOf = (name: LineButton) =>
      name === 'accept' ? this.accept! : (this.made[name] ??= makers[name](this.row.contentObject));
    place.replaceChildren(...wanted.map(elementOf));
    this.shown = wanted;
  }

  private get acceptLabel(): string {
    const content = this.row.contentObject;
    return answers(content, 'getButtonContent') ? content.getButtonContent().toUpperCase() : '';
  }

  private resetAccept(): void {
    this.accept ??= textButton('', () => this.acceptInvite());
    this.accept.textContent = this.acceptLabel;
    this.accept.ariaLabel = this.acceptLabel;
    this.accept.ariaDisabled = null;
  }

  /** Runs the accept button's action, which may take a while, and then updates the button. */
  private acceptInvite(): void {
    const display = this.row.contentObject.getButtonDisplayInformation();
    if (!display) return;
    const accept = this.accept!;
    accept.ariaDisabled = display.enabled ? null : 'true';
    if (display.spinner || display.promise) {
      accept.replaceChildren();
      addSpinner(accept);
    }
    this.isAccepting = Boolean(display.promise);
    const done = () => {
      this.isAccepting = false;
      this.resetAccept();
    };
    display.promise?.then(done, done);
  }
}

function textButton(label: string, press: () => unknown): HTMLElement {
  const made = rowButton('button-wrapper highlight');
  made.textContent = label;
  handlePress(made, () => made.ariaDisabled || press());
  return made;
}

function roundButton(image: IconName, label: string, press: () => unknown): HTMLElement {
  const made = rowButton(`cust-button-wrapper line-round line-round-${image}`);
  createDiv(createDiv(made, 'cust-button-background'), `cust-button-content no-label ${icon(image)}`);
  made.ariaLabel = label;
  made.title = label;
  handlePress(made, () => {
    if (made.ariaBusy) return;
    // The row may disappear with the press. A double click must not hit the one that takes its place.
    changes(made);
    const answer = press();
    made.ariaBusy = 'true';
    const done = () => (made.ariaBusy = null);
    // Its request has told the user of a failure.
    Promise.resolve(answer).then(done, done);
  });
  return made;
}
