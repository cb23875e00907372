import { build } from '../../core/build.ts';
import { nullFunc } from '../../core/namespace.ts';
import { slots } from '../../core/slots.ts';
import { STORAGE } from '../../store/storage.ts';
import { idOf, startOf, type MeetRecord } from './record.ts';

// The one stored entry for the active meet, which both models write. The store logs its own failures.

/** The stored meet's id; empty where there is none, or none that can be read. */
export async function storedMeetId(): Promise<string> {
  return idOf(await STORAGE.getActiveMeet().catch(nullFunc));
}

export function storeActive(meet: MeetRecord): void {
  STORAGE.setActiveMeet({ meetId: meet.meetId, call: false, start: startIn(meet) }).catch(nullFunc);
}

/** Whether the stored meet is this one, and not an earlier one with its id. Older versions have stored no start. */
export async function isStored(meet: MeetRecord): Promise<boolean> {
  const { start } = Object(await STORAGE.getActiveMeet().catch(nullFunc));
  return !(Number(startIn(meet)) > Number(start));
}

/** Lists may write times in another way than details. */
const startIn = ({ _detailsResp: details }: MeetRecord) => details && startOf(details)?.getTime();

export function clearStored(): void {
  STORAGE.clearActiveMeet().catch(nullFunc);
}

export function holdOffScreenSaver(): void {
  if (build.osx || build.win10) slots.PLATFORM_PLUGIN?.runScreenSaverTimeout();
}
