/** The values that a query can have. A list is written as one pair for each item. */
export type QueryValue = string | number | boolean | null | undefined;
export type Query = Record<string, QueryValue | readonly QueryValue[]>;

const labels = '[a-z0-9-]+(?:\\.[a-z0-9-]+)*';
const hostPart = new RegExp(`^${labels}$`, 'i');
const host = new RegExp(`^${labels}(?::\\d+)?$`, 'i');

/**
 * The text if it can be part of a host name, else undefined. Cloud, stage and the director's hosts decide where
 * the bearer token is sent, so nothing else may pass.
 */
export const asHostPart = (text?: string): string | undefined =>
  text && hostPart.test(text) ? text : undefined;

export const asHost = (text?: string): string | undefined => (text && host.test(text) ? text : undefined);

export function serviceAddress(
  service: string,
  version: string,
  { cloud, stage, domain }: { cloud: string; stage: string; domain: string },
): string {
  const stageSuffix = stage === 'live' ? '' : `-${stage}`;
  const cloudSuffix = cloud.toLowerCase() === 'public' ? '' : `.${cloud.toLowerCase()}`;
  return `https://${service}${stageSuffix}${cloudSuffix}.${domain}/${version}`;
}

/** Fills a path's `{name}` placeholders. Each value stays within its own segment. */
export const fillPath = (path: string, values: Record<string, unknown>): string =>
  path.replace(/\{(\w+)\}/g, (_, name: string) => pathSegment(String(values[name])));

/**
 * Escapes a path segment, except for characters that it may contain, as in e-mail addresses and international
 * numbers.
 */
const pathSegment = (text: string): string =>
  encodeURIComponent(text).replace(/%(?:24|26|2B|2C|3A|3B|3D|40)/g, decodeURIComponent);

/** The complete address of a request. A later query replaces values of earlier ones and of the path's own. */
export function requestAddress(
  base: string,
  pathWithQuery: string,
  ...queries: (Query | undefined)[]
): string {
  const [path = '', ...own] = pathWithQuery.split('?');
  // The URL parser would resolve such segments, and the request would go to another resource.
  if (/(?:^|[/\\])(?:\.|%2e){1,2}(?:[/\\]|$)/i.test(path))
    throw new Error('A path holds "." or ".." as a segment.');
  const query = queryText(
    Object.assign({}, Object.fromEntries(new URLSearchParams(own.join('?'))), ...queries),
  );
  return base + path + (query && `?${query}`);
}

const queryText = (query: Query): string =>
  Object.entries(query)
    .flatMap(([name, value]) => [value].flat().map((item) => [name, item] as const))
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => `${queryPart(name)}=${queryPart(valueText(value))}`)
    .join('&');

function valueText(value: unknown): string {
  if (typeof value === 'string') return value;
  return typeof value === 'boolean' || Number.isFinite(value) ? String(value) : '';
}

/**
 * Escapes only what would end the value or the address. Existing escapes stay: values from a next link are
 * returned as the service wrote them. The URL parser escapes the rest.
 */
const queryPart = (text: string): string => text.replace(/%(?![0-9a-f]{2})|[&#]/gi, encodeURIComponent);
