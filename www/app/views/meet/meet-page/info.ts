import { html } from 'lit/html.js';
import { Locale } from '../../../core/locale.ts';
import { dateString, timeString } from '../../../core/text/times.ts';
import { startOf, type DialInNumber, type MeetRecord } from '../../../meet/meets/record.ts';
import { icon } from '../../../widgets/icon.ts';

/**
 * What somebody needs to dial into the meet by hand. `dial` is false for those who are in a call: the app can't dial
 * then.
 */
export function meetInfo(meet: MeetRecord, dial: ((phoneNumber: string) => void) | false): unknown {
  const { S } = Locale;
  const start = startOf(meet);
  const numberRow = ({ phoneNumber, phoneNumberLabel }: DialInNumber) =>
    html`<li>
      <span>${phoneNumberLabel}<b dir="ltr">${phoneNumber}</b></span>
      <button
        type="button"
        class="header-btn"
        aria-label=${S.DialIn}
        aria-description=${phoneNumber}
        ?disabled=${!dial}
        @tap=${() => dial && dial(phoneNumber)}
      >
        <span class=${icon('call')}></span>
      </button>
    </li>`;
  return html`<h2>${S.DavavaMeetingDetails}</h2>
    <p><b>${meet.meetName}</b></p>
    <p ?hidden=${!start}>
      ${S.DavavaStartDateTime}: <b>${start && `${dateString(start)}, ${timeString(start)}`}</b>
    </p>
    <p>${S.DavavaMeetID}: <b>${meet.meetId}</b></p>
    <h2>${S.DavavaDialInNumbers}</h2>
    <ul>
      ${meet.dialInNumbers?.map(numberRow)}
    </ul>
    <h2>${S.DavavaAccessCode}</h2>
    <p>${S.DavavaAccessCodeCode}: <b>${meet.participantId}</b></p>`;
}
