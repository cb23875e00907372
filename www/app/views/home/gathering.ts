import type { Message } from '../../core/bus.ts';
import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { FRAME } from '../../core/utils/waiting.ts';
import type { HomeEntry, Source } from './sources.ts';

/**
 * Collects the entries of several sources, newest first. Slow sources block no other, stale answers are ignored, and a
 * burst of messages causes one reading and one callback.
 */
export class Gathering {
  private readonly sources: readonly Source[];
  private readonly onChange: (entries: readonly HomeEntry[]) => void;
  private readonly signal: AbortSignal;
  private readonly found = new Map<Source, readonly HomeEntry[]>();
  private readonly readings = new Map<Source, object>();
  private readonly stale = new Set<Source>();
  private isTelling = false;

  constructor(
    sources: readonly Source[],
    onChange: (entries: readonly HomeEntry[]) => void,
    signal: AbortSignal,
  ) {
    this.sources = sources;
    this.onChange = onChange;
    this.signal = signal;
  }

  start(): void {
    for (const source of this.sources) void this.read(source);
  }

  hear(message: Message): void {
    const isWaiting = this.stale.size > 0;
    for (const source of this.sources) if (source.follows(message)) this.stale.add(source);
    if (!isWaiting && this.stale.size > 0) setTimeout(() => this.readStale(), FRAME);
  }

  private readStale(): void {
    const stale = [...this.stale];
    this.stale.clear();
    if (!this.signal.aborted) for (const source of stale) void this.read(source);
  }

  private async read(source: Source): Promise<void> {
    const reading = {};
    this.readings.set(source, reading);
    try {
      const entries = await source.read();
      if (this.readings.get(source) === reading) this.found.set(source, entries);
    } catch (error) {
      LOG.e('Notifications', `Reading the ${source.name} failed: ${stringifyError(error)}`);
    }
    this.tellSoon();
  }

  /** Reports the entries, once for all sources that answer at the same time. */
  private tellSoon(): void {
    if (this.isTelling) return;
    this.isTelling = true;
    setTimeout(() => {
      this.isTelling = false;
      const entries = this.sources.flatMap((source) => this.found.get(source) ?? []);
      if (!this.signal.aborted) this.onChange(entries.sort((a, b) => b.time - a.time));
    });
  }
}
