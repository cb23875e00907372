import type { ChannelCategory, ChannelEntry, ShortcutEntry, VoicemailEntry } from './datastore.ts';

// Rules that hold in every back end.

/** The number of stored pictures above which all are dropped rather than looked through. */
const MOST_IMAGES = 1000;

/** The sort orders of lists. */
export const orders = {
  voicemails: (a: VoicemailEntry, b: VoicemailEntry) => received(b) - received(a),
  shortcuts: (a: ShortcutEntry, b: ShortcutEntry) => (a.value.index ?? 0) - (b.value.index ?? 0),
  channels: (a: ChannelEntry, b: ChannelEntry) => changed(b) - changed(a),
  categories: (a: ChannelCategory, b: ChannelCategory) => a.id - b.id,
};

function received({ message }: VoicemailEntry): number {
  return new Date(message.receivedDate).getTime() || 0;
}

function changed({ binder }: ChannelEntry): number {
  return new Date(binder.updated_time).getTime();
}

/** Of the stored pictures, those that nobody needs; all of them when there are too many. */
export function imagesToDrop(stored: readonly string[], keep?: ReadonlySet<string>): readonly string[] {
  return stored.length > MOST_IMAGES ? stored : stored.filter((hash) => keep && !keep.has(hash));
}

/** The values of a list or record with their numbers. Values under other keys are not stored. */
export function numbered(items: object): [number, unknown][] {
  const entries = Object.entries(items).map(([key, value]): [number, unknown] => [parseInt(key, 10), value]);
  return entries.filter(([number]) => !Number.isNaN(number));
}
