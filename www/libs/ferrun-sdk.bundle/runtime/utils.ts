/** A parameter that an operation can't do without is null or absent. Thrown at the call itself. */
export class RequiredError extends Error {
  override name = 'RequiredError';
  field: string;

  constructor(field: string, message?: string) {
    super(message);
    this.field = field;
  }
}

export class TimeoutError extends Error {
  override name = 'TimeoutError';
}

/** The body of every list that a cloud service answers. */
export interface ItemCollection<T = unknown> {
  _embedded?: { items?: T[] };
  _links?: { self?: string; next?: string };
  /** Items on this page. */
  count?: number;
  /** Items on all pages. */
  total?: number;
}

/** What the next call of a list operation takes to get the next page. */
export interface OdataNextQuery {
  $Skip?: number;
  $SkipToken?: string;
  $Top?: number;
  $Filter?: string;
  $Search?: string;
  $Expand?: string;
  $Orderby?: string;
}

export class Utils {
  static getItemsFromCollection<T>(collection?: ItemCollection<T> | null): T[] {
    return collection?._embedded?.items ?? [];
  }

  /**
   * The parameters of the next page, with the escapes that the service wrote. Nothing on the last page, and
   * nothing for a link that doesn't say where the next page begins: it would lead to the same page for ever.
   */
  static getOdataNext(collection?: ItemCollection | null): OdataNextQuery | undefined {
    const link = collection?._links?.next;
    if (!link) return undefined;
    const $Skip = Utils.getIntParam('skip', link);
    const $SkipToken = Utils.getParam('skipToken', link);
    if ($Skip === undefined && $SkipToken === undefined) return undefined;
    return {
      $Skip,
      $SkipToken,
      $Top: Utils.getIntParam('top', link),
      $Filter: Utils.getParam('filter', link),
      $Search: Utils.getParam('search', link),
      $Expand: Utils.getParam('expand', link),
      $Orderby: Utils.getParam('orderby', link),
    };
  }

  static getParam(name: string, link: string): string | undefined {
    return link.match(new RegExp(`\\$${name}=([^&]+)`))?.[1];
  }

  static getIntParam(name: string, link: string): number | undefined {
    const value = parseInt(Utils.getParam(name, link) ?? '', 10);
    return Number.isNaN(value) ? undefined : value;
  }

  static toArray<T>(item: T | T[] | null | undefined): T[] {
    if (!item) return [];
    return Array.isArray(item) ? item : [item];
  }

  /** Waits at most so many milliseconds, 0 without limit. What is waited for goes on all the same. */
  static timeout<T>(milliseconds: number, operation: Promise<T>): Promise<T> {
    if (milliseconds <= 0) return operation;
    let timer: ReturnType<typeof setTimeout>;
    const limit = new Promise<never>((_, reject) => {
      timer = setTimeout(() => reject(new TimeoutError()), milliseconds);
    });
    return Promise.race([operation, limit]).finally(() => clearTimeout(timer));
  }

  static isBlank(value: unknown): boolean {
    return value == null || (typeof value === 'string' && !value.trim());
  }

  /** Tells requests and page loads apart; not a secret. */
  static getGuid(): string {
    return 'xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx'.replace(/[xy]/g, (place) => {
      const digit = Math.floor(Math.random() * 16);
      return (place === 'x' ? digit : (digit & 3) | 8).toString(16);
    });
  }
}
