import type { StoreName } from '../datastore.ts';
import type { Exec } from './run.ts';

/** The column that each numbered table counts in. */
const columns = { chat_history: 'seqno', chat_conversations: 'id' };
type Numbered = keyof typeof columns;
const numbered = Object.keys(columns) as Numbered[];

/** The numbers that were given out last. */
const last: Record<Numbered, number> = { chat_history: 0, chat_conversations: 0 };

/** It is used up, whatever becomes of its row. */
export function nextNumber(name: Numbered): number {
  return ++last[name];
}

/** Goes on after the highest numbers that are stored. No counter goes back by this: rows may be on their way. */
export function readCounters(exec: Exec): void {
  for (const name of numbered) {
    exec([`SELECT max(${columns[name]}) AS highest FROM ${name}`], ([row]) => {
      last[name] = Math.max(last[name], row!.highest ?? 0);
    });
  }
}

/** For tables whose emptying has been queued: what is added from now on follows it. The result takes it back. */
export function resetCounters(names: readonly StoreName[]): () => void {
  const before = { ...last };
  for (const name of numbered) if (names.includes(name)) last[name] = 0;
  return () => {
    for (const name of numbered) last[name] = Math.max(last[name], before[name]);
  };
}
