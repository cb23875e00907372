import { send } from '../../core/bus.ts';
import { ce, createDiv, setClass } from '../../core/dom/elements.ts';
import { Locale } from '../../core/locale.ts';
import { nullFunc } from '../../core/namespace.ts';
import type { JSView } from '../../core/view/view.ts';
import { makeContent } from '../../items/registry.ts';
import { MEET_MODEL } from '../../meet/channel-meets/index.ts';
import type { Attendee, MeetRecord } from '../../meet/meets/record.ts';
import { isDavavaGuest } from '../../server/user/rights.ts';
import { button } from '../../widgets/button.ts';
import { autoDismissToast } from '../../widgets/notices/notices.ts';
import { arrange } from '../parts/row-list.ts';
import { addressOf, pickParticipants } from './pick-people.ts';

/** Who is in a meet, and the way to invite more. */
export function viewzebmeetparticipants(view: JSView, { meet }: { meet: MeetRecord }): void {
  const { DavavaTeamParticipants, AddParticipants } = Locale.S;
  const head = createDiv(view.container, 'meet-panel-head');
  const count = ce('span', 'meet-count numbers', '', ce('h2', '', DavavaTeamParticipants, head));
  if (!isDavavaGuest()) {
    const add = new button('', 'person-add', head, () => void invite(view, meet));
    add.wrapper.ariaLabel = add.wrapper.title = AddParticipants;
  }
  const list = new AttendeeList(view.container);
  const show = (attendees: readonly Attendee[]) => {
    list.show(attendees);
    count.textContent = String(attendees.length || '');
  };
  show(meet._zebDetailsResp?._embedded.participants ?? meet.participants ?? []);

  view.handleMessage((message) => {
    const isNews = message.name === MEET_MODEL.CHANGE && message.type === MEET_MODEL.PARTICIPANTS_UPDATED;
    if (isNews && message.meetId === meet.meetId) show(message.participants);
  });
}

async function invite(view: JSView, { meetId }: MeetRecord): Promise<void> {
  const keepLit = (state: boolean) => send('setProximityDisallowed', { view: view.name, state });
  keepLit(true);
  const chosen = await pickParticipants(view, {
    allowRawValues: MEET_MODEL.meetType() !== MEET_MODEL.DAVAVA_MEET,
  });
  keepLit(false);
  if (chosen.length === 0) return;
  const users = chosen.map((picked) => ({ unique_id: addressOf(picked) }));
  // The model tells of a failure.
  MEET_MODEL.addParticipants(meetId, users).then(
    () => autoDismissToast(Locale.S.MoxraMeetUserInvitesNewParticipant),
    nullFunc,
  );
}

/** The people in a meet. The whole list comes anew every few seconds, and a row stays while its person does. */
export class AttendeeList {
  private readonly element: HTMLElement;
  private rows = new Map<string, HTMLElement>();

  constructor(container: HTMLElement) {
    this.element = Object.assign(ce('ul', 'meet-people', '', container), { tabIndex: 0 });
    this.element.ariaLabel = Locale.S.Participants;
  }

  show(attendees: readonly Attendee[]): void {
    const rows = new Map<string, HTMLElement>();
    const namesakes = new Map<string, number>();
    for (const { name, activespeaker } of attendees) {
      namesakes.set(name, (namesakes.get(name) ?? 0) + 1);
      const key = `${namesakes.get(name)} ${name}`;
      const row = this.rows.get(key) ?? makeRow(name);
      setClass(row.firstElementChild, 'active-speaker', activespeaker);
      row.ariaDescription = activespeaker ? Locale.S.MeetSpeaking : null;
      rows.set(key, row);
    }
    this.rows = rows;
    arrange(this.element, [...rows.values()]);
  }
}

function makeRow(name: string): HTMLElement {
  const row = ce('li');
  makeContent({ name }, 'MEET_PARTICIPANT', 'STREAM_MEET_PARTICIPANT')?.createUI(row);
  return row;
}
