/** Who is to be watched in addition, and who no longer. */
interface Change {
  added: string[];
  dropped: string[];
}

/** The logins that each observer shows, by the observer's name. */
export class Watchers {
  private readonly wishes = new Map<string, ReadonlySet<string>>();

  of(observer: string): ReadonlySet<string> {
    return this.wishes.get(observer) ?? new Set();
  }

  observersOf(login: string): string[] {
    return [...this.wishes].filter(([, logins]) => logins.has(login)).map(([observer]) => observer);
  }

  has(login: string): boolean {
    return this.observersOf(login).length > 0;
  }

  /** Gives the observer these people, in place of those before. */
  replace(observer: string, logins: Iterable<string>): Change {
    const wanted = new Set(logins);
    const before = this.of(observer);
    const added = [...wanted].filter((login) => !this.has(login));
    if (wanted.size) this.wishes.set(observer, wanted);
    else this.wishes.delete(observer);
    return { added, dropped: [...before].filter((login) => !this.has(login)) };
  }

  /** Takes these people from the observer, or from all. Returns those whom nobody wants any longer. */
  release(logins: readonly string[], observer?: string | null): string[] {
    const observers = observer ? [observer] : [...this.wishes.keys()];
    return observers.flatMap((each) => {
      const left = [...this.of(each)].filter((login) => !logins.includes(login));
      return this.replace(each, left).dropped;
    });
  }
}
