import { answers } from '../../base.ts';
import { LineContainer } from './line-container.ts';
import type { LineButton } from './line-buttons.ts';
import type { Line } from './line-template.ts';

/** A call, a conference or somebody in it, in the list of what goes on now. */
export class InCallContainer extends LineContainer {
  protected override describe(): Line {
    const content = this.contentObject;
    const category = answers(content, 'getStateText') ? content.getStateText() : '';
    return { ...super.describe(), duration: '', date: '', category };
  }

  override setRightHandContent(): void {
    const wanted: LineButton[] = [];
    if (this.contentObject.requiresTransferButton()) wanted.push('transfer');
    if (this.contentObject.requiresConferenceButton()) wanted.push('conference');
    this.buttons.show(wanted);
  }
}
