import { setTimeout as pause } from 'node:timers/promises';
import type { Answer } from './messages.ts';

/** Something that goes wrong on purpose. */
export interface Trouble {
  /** The name of the affected operation or server. Without it, everything is affected. */
  at?: string;
  /** The number of requests after which the trouble ends by itself. */
  times?: number;
  /** How long each request waits, in ms. */
  delay?: number;
  /** Whether requests wait until the trouble ends, and are then handled normally. */
  hold?: boolean;
  /** Whether requests get no answer at all. */
  silent?: boolean;
  /** Whether the connection is broken. */
  cut?: boolean;
  /** How long the body of an HTTP answer takes, in ms. Its length is announced at the beginning. */
  trickle?: number;
  /** The answer in place of the real one. */
  answer?: Answer;
  /** Whether the request is carried out and its change reported, so that the trouble affects only the answer. */
  after?: boolean;
}

interface Running {
  number: number;
  trouble: Trouble;
  left: number;
  over: Promise<void>;
  end(): void;
}

/** The present troubles. */
export class Troubles {
  private running: Running[] = [];
  private count = 0;

  /** Begins a trouble, and returns the function that ends it. */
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

  /** Applies the troubles to a request. If it gives something, that replaces the real answer. */
  meet(...names: string[]) {
    return this.strike(names, false);
  }

  /** `meet` for the answer to a request that has been carried out. */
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
