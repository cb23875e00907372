import { setTimeout as pause } from 'node:timers/promises';
import type { Answer } from './messages.ts';

/** Something that goes wrong on purpose. */
export interface Trouble {
  /** The operation or the server that it hits, by name; without it, all of them. */
  at?: string;
  /** After so many requests it ends by itself. */
  times?: number;
  /** Milliseconds that each request waits. */
  delay?: number;
  /** Requests wait until the trouble ends, and then go on as if nothing had been. */
  hold?: boolean;
  /** Requests get no answer at all. */
  silent?: boolean;
  /** The connection breaks off. */
  cut?: boolean;
  /** Milliseconds over which the body of an HTTP answer trickles in, after its length was announced. */
  trickle?: number;
  /** This comes in place of the real answer. */
  answer?: Answer;
  /** The work is done and published, and only its answer meets the trouble. */
  after?: boolean;
}

interface Running {
  number: number;
  trouble: Trouble;
  left: number;
  over: Promise<void>;
  end(): void;
}

/** The troubles that are on at the moment. */
export class Troubles {
  private running: Running[] = [];
  private count = 0;

  /** Begins a trouble and gives what ends it. */
  make(trouble: Trouble): () => void {
    let release = () => {};
    const over = new Promise<void>((resolve) => (release = resolve));
    const entry: Running = {
      number: ++this.count,
      trouble,
      left: trouble.times ?? Infinity,
      over,
      end: () => {
        this.remove(entry);
        release();
      },
    };
    this.running.push(entry);
    return entry.end;
  }

  list(): { number: number; trouble: Trouble; left: number }[] {
    return this.running.map(({ number, trouble, left }) => ({ number, trouble, left }));
  }

  /** Ends one trouble by its number, or all. */
  end(number?: number): void {
    for (const entry of this.running) {
      if (number === undefined || entry.number === number) entry.end();
    }
  }

  /** Lets a request meet its troubles. What comes back stands in the way of the real answer. */
  meet(...names: string[]) {
    return this.strike(names, false);
  }

  /** The same for the answer of a request whose work is done. */
  meetAfter(...names: string[]) {
    return this.strike(names, true);
  }

  private async strike(
    names: string[],
    isAfter: boolean,
  ): Promise<Pick<Trouble, 'silent' | 'cut' | 'answer' | 'trickle'> | undefined> {
    const hits = ({ at, after = false }: Trouble) => after === isAfter && (!at || names.includes(at));
    for (const entry of this.running.filter(({ trouble }) => hits(trouble))) {
      const { trouble } = entry;
      if (--entry.left < 1) this.remove(entry);
      if (trouble.delay) await pause(trouble.delay);
      if (trouble.hold) await entry.over;
      if (trouble.silent || trouble.cut || trouble.answer || trouble.trickle) return trouble;
    }
    return undefined;
  }

  private remove(entry: Running): void {
    this.running = this.running.filter((other) => other !== entry);
  }
}
