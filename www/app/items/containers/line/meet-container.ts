import { LineContainer } from './line-container.ts';
import type { Line } from './line-template.ts';

/** A meeting in one line: its name and its picture. */
export class MeetContainer extends LineContainer {
  protected override describe(): Line {
    const nothingElse = { status: '', lead: '', text: '', more: '', duration: '', date: '' };
    return { ...super.describe(), ...nothingElse, leadClasses: '', leadLabel: '' };
  }

  override setRightHandContent(): void {}
}
