import { ce, createDiv } from '../../../core/dom/elements.ts';
import { handleClick } from '../../../core/dom/events.ts';
import { Locale } from '../../../core/locale.ts';
import { icon } from '../../../widgets/icon.ts';
import { rowButton, rowStop } from '../../../widgets/row-button.ts';
import { makeContent } from '../../registry.ts';

/** Those who take part in a conference, below its row; the arrow in the row shows and hides them. */
export class ConferenceParticipants {
  readonly element = createDiv(null, 'line-participants');
  readonly expander = rowButton(`line-expander ${icon('chevron-down')}`);

  constructor(participants: readonly object[]) {
    const { Participants } = Locale.S;
    this.element.hidden = true;
    this.expander.ariaLabel = Participants;
    this.expander.ariaExpanded = 'false';
    handleClick(this.expander, (event) => {
      event.stopPropagation();
      this.toggle();
    });

    ce('h3', '', Participants, this.element);
    const list = ce('ul', '', '', this.element);
    for (const participant of participants)
      makeContent(participant, 'IN_CALL', 'IN_CALL')?.createUI(rowStop(ce('li', '', '', list)));
  }

  toggle(): void {
    this.element.hidden = !this.element.hidden;
    this.expander.ariaExpanded = String(!this.element.hidden);
  }
}
