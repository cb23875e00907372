/** Thrown by the call of an operation if a required parameter is null or missing. */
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

/** The answer of a service to every request for a list. */
export interface ItemCollection<T = unknown> {
  _embedded?: { items?: T[] };
  _links?: { self?: string; next?: string };
  /** The number of items on this page. */
  count?: number;
  /** The number of items on all pages. */
  total?: number;
}

/** The parameters for the next page of a list. */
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
   * The parameters for the next page, with the service's own escapes. Undefined on the last page, and also if the
   * link doesn't say where the next page begins: it would lead to the same page for ever.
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

  /** The value as the link has it. A service may escape the dollar sign before the name. */
  static getParam(name: string, link: string): string | undefined {
    return link.match(new RegExp(`(?:\\$|%24)${name}=([^&]+)`))?.[1];
  }

  static getIntParam(name: string, link: string): number | undefined {
    const value = parseInt(Utils.getParam(name, link) ?? '', 10);
    return Number.isNaN(value) ? undefined : value;
  }

  static toArray<T>(item: T | T[] | null | undefined): T[] {
    if (!item) return [];
    return Array.isArray(item) ? item : [item];
  }

  /** Waits for an operation, but not longer than this, in ms; 0 means no limit. The operation itself goes on. */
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

  /** A random id to distinguish requests and page loads. Not a secret. */
  static getGuid(): string {
    return 'xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx'.replace(/[xy]/g, (place) => {
      const digit = Math.floor(Math.random() * 16);
      return (place === 'x' ? digit : (digit & 3) | 8).toString(16);
    });
  }
}
