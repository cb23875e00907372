import { html, nothing } from 'lit/html.js';
import { dayLine, setHourCycle } from '../../../../libs/ferrun-chat/helpers/date-formats.ts';
import { draw } from '../../../core/draw.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { hourCycle, localeOf } from '../cloud/host/config.ts';

/** The line above a day's messages, or above those that are new, as the cloud's conversations have it. */
export function drawDayLine(line: HTMLElement, date: Date, isNew: boolean): void {
  const { Today: today, Yesterday: yesterday, NewMessages } = Locale.S;
  setHourCycle(hourCycle());
  line.className = `chat-line ${isNew ? 'unread' : ''}`;
  draw(
    line,
    html`<span>
      ${isNew ? html`<b>${NewMessages}</b>` : nothing}
      ${dayLine(date, { today, yesterday }, localeOf(kivo.appLang))}
    </span>`,
  );
}
