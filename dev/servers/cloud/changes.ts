/** A change of a service's resource, as subscribers get it. */
export interface Change {
  topic: string;
  method: string;
  /** The resource's path, with its version. */
  subject: string;
  /** The resource as its service returns it; undefined if it was deleted. */
  content?: unknown;
}

/** Which changes a subscriber wants. */
export interface Wish {
  topic: string;
  subjectFilter?: string;
  methodFilter?: string;
  publicationFilter?: string;
}

export function isWished(wish: Wish, change: Change): boolean {
  const finds = (filter: string | undefined, text: string) => !filter || new RegExp(filter).test(text);
  return (
    wish.topic === change.topic &&
    finds(wish.subjectFilter, change.subject) &&
    finds(wish.methodFilter, change.method) &&
    fits(wish.publicationFilter ?? '', (change.content ?? {}) as Record<string, unknown>)
  );
}

/**
 * Whether the content passes a publication filter. Of that language, this knows what the client writes: an author
 * to leave out, and patterns for fields of the content. "$.publications[?(/\/join\/\d+/i.test(@.content.body) &&
 * @.content.createdBy != 'u1')]"
 */
function fits(filter: string, content: Record<string, unknown>): boolean {
  const [, author] = /@\.content\.createdBy != '([^']*)'/.exec(filter) ?? [];
  if (author !== undefined && content.createdBy === author) return false;
  const patterns = filter.matchAll(/\/((?:\\.|[^\\/])+)\/(\w*)\.test\(@\.content\.(\w+)\)/g);
  return [...patterns].every(([, pattern, flags, field]) =>
    new RegExp(pattern!, flags).test(String(content[field!] ?? '')),
  );
}
