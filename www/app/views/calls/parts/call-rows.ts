import { CALL_DIRECTION } from '../../../calls/model/constants.ts';
import type { CallUiEntry } from '../../../calls/ui/list/entry.ts';
import { Locale } from '../../../core/locale.ts';
import type { View } from '../../../core/view/view.ts';
import type { InCallRow } from '../../../items/calls/in-call-content.ts';
import { makeContent } from '../../../items/registry.ts';
import { RowList } from '../../parts/row-list.ts';
import { refreshMissedCalls } from './missed-calls.ts';

/** A conference's row lists who takes part: it is drawn anew when they change. */
interface Row extends InCallRow {
  key: object;
}

function rowOf(entry: CallUiEntry): Row {
  const { callV2, displayLabel: name, fTransfer, fConference } = entry;
  if (callV2.isConferenceCall) return { key: entry.confParticipants, type: 'ConferenceHeader', callV2 };
  const { contact } = callV2;
  const number = callV2.getDisplayNumber();
  return { key: callV2, name, number, contact, callV2, nrEntries: 1, confIndex: 0, fTransfer, fConference };
}

/** The calls that go on, conferences first. A press on one brings it to the front. */
export class CallRows {
  private readonly list: RowList<Row>;
  private primary: CallUiEntry | null = null;

  constructor(view: View, container: HTMLElement) {
    this.list = new RowList<Row>(view, container, {
      label: Locale.S.ActiveCall,
      keyOf: ({ key }) => key,
      makeRow: (row) => makeContent(row, 'IN_CALL', 'IN_CALL'),
      updateRow: (line, row) => line.updateContent(row),
      onSelect: (_row, line) => line.onSelect(),
    });
    // The list's room shrinks with the window, and when the call gets more buttons.
    const room = new ResizeObserver(() => this.scrollToPrimary());
    room.observe(container);
    view.signal.addEventListener('abort', () => room.disconnect());
  }

  show(entries: readonly CallUiEntry[], primary: CallUiEntry | null): void {
    const before = this.list.items;
    const rows = entries.map(rowOf).toSorted((a, b) => Number(Boolean(b.type)) - Number(Boolean(a.type)));
    this.list.show(rows);
    this.openLoneConference(before);

    const gone = before.filter(({ callV2 }) => !rows.some((row) => row.callV2 === callV2));
    const wasIncoming = gone.some(({ callV2 }) => callV2?.direction === CALL_DIRECTION.INCOMING);
    if (before.length > 1 && wasIncoming) refreshMissedCalls();

    const front = rows.findIndex(({ callV2 }) => callV2 === primary?.callV2);
    this.list.chooser.multiselect((index) => index === front);
    if (primary !== this.primary) this.scrollToPrimary();
    this.primary = primary;
  }

  /** With the screen to itself, a conference shows who takes part, until the user folds them away. */
  private openLoneConference(before: readonly Row[]): void {
    const [only, ...others] = this.list.items;
    if (others.length === 0 && only?.type && only.key !== before[0]?.key)
      this.list.rowAt(0)?.toggleParticipants();
  }

  private scrollToPrimary(): void {
    this.list.frame.querySelector('li.primary-call')?.scrollIntoView({ block: 'nearest' });
  }

  updateSecureState(): void {
    for (const index of this.list.items.keys()) this.list.rowAt(index)?.updateSecureState();
  }
}
