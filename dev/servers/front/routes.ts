import { Refusal } from './messages.ts';

interface Found<Handler> {
  /** The name of the row, in records and troubles. */
  name: string;
  handler: Handler;
  params: Record<string, string>;
}

/**
 * Finds the row for a request in a table with keys such as "GET /kvt/fs/contact/:id/image". A "/" at the end
 * matters, as some routes differ only in that.
 */
export function routesOf<Handler>(rows: Record<string, Handler>) {
  const routes = Object.entries(rows).map(([name, handler]) => ({
    name,
    handler,
    pattern: new RegExp(`^${name.replace(/[.]/g, '\\.').replace(/:(\w+)/g, '(?<$1>[^/]+)')}$`),
  }));
  return (method: string, path: string): Found<Handler> | undefined => {
    for (const { name, handler, pattern } of routes) {
      const match = pattern.exec(`${method} ${path}`);
      if (match) return { name, handler, params: decoded(match.groups ?? {}) };
    }
    return undefined;
  };
}

function decoded(groups: Record<string, string>): Record<string, string> {
  try {
    return Object.fromEntries(Object.entries(groups).map(([key, value]) => [key, decodeURIComponent(value)]));
  } catch {
    throw new Refusal(400, 'The path holds a broken escape');
  }
}
