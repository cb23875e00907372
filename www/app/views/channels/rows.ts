import { send } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import type { View } from '../../core/view/view.ts';
import { ChannelRow } from '../../items/channels/channel-row.ts';
import { makeContent } from '../../items/registry.ts';
import { DAVAVA } from '../../meet/channels/index.ts';
import { isInvitation, type ChannelRecord } from '../../meet/channels/record.ts';
import type { MeetRecord } from '../../meet/meets/record.ts';
import { RowList } from '../parts/row-list.ts';

export type Row = ChannelRecord | MeetRecord;

export const isChannel = (row: Row): row is ChannelRecord => 'binder' in row;

/** Rows of meetings and channels, and which channel is open beside them. */
export class ChannelRows extends RowList<Row> {
  constructor(view: View, container: HTMLElement) {
    super(view, container, {
      label: Locale.S.ClassicStreams,
      hasNews: true,
      keyOf: (row) => (isChannel(row) ? row.binder.id : `meet ${row.meetId}`),
      makeRow: (row) => (isChannel(row) ? new ChannelRow(row) : makeContent(row, 'MEET', 'LINE')),
      updateRow(drawn, row, before) {
        if (row !== before || !isChannel(row)) drawn.updateContent(row);
      },
      onSelect: (row, drawn) =>
        isChannel(row) && !isInvitation(row) ? drawn.onSelect({ forceFlush: true }) : this.markOpen(),
    });
  }

  /** The place of the first channel that can be opened, or of the one with this id. -1 for none. */
  placeToOpen(id?: string): number {
    return this.items.findIndex(
      (row) => isChannel(row) && !isInvitation(row) && (id === undefined || row.binder.id === id),
    );
  }

  /** Marks the open channel's row, whatever has opened it. */
  markOpen(): void {
    const { streamView, pages } = kivo.app;
    const place = streamView?.open ? this.indexOf(DAVAVA.getCurrentChannel()) : -1;
    const element = this.chooser.elements[place];
    if (element && element !== pages.originEl) send('setOriginElement', { element });
    this.chooser.multiselect((index) => index === place);
  }

  /** Draws the categories' new names. */
  redrawCategories(): void {
    for (const [place, row] of this.items.entries()) {
      if (isChannel(row) && row.category && this.chooser.elements[place]!.hasChildNodes())
        this.rowAt(place)?.setInformation();
    }
  }
}
