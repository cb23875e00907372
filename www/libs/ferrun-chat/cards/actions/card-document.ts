import { withoutPiledMarks } from '../../../../app/core/text/long-text.ts';
import { isRecord } from '../../message-item/content/bodies.ts';
import { foreign, pictureAddress } from '../../message-item/content/links.ts';
import { linkAddress } from './addresses.ts';

/** Fields of an Adaptive Card that hold a picture's address, or a record with one. */
const pictureFields = new Set(['backgroundImage', 'iconUrl', 'poster']);
/** The renderer gives a card's ids to its elements, where they could stand in for the page's own, or for its globals. */
const idFields = new Set(['id', 'elementId', 'targetElements']);
const idPrefix = 'adaptive-card:';

/**
 * An Adaptive Card without the actions, pictures and media whose addresses we would not open or load. The renderer
 * checks none: it writes "javascript:" into a link as readily as anything else.
 */
export function withSafeAddresses(value: unknown, field = ''): unknown {
  if (Array.isArray(value))
    return value.map((entry) => withSafeAddresses(entry, field)).filter((entry) => entry !== undefined);
  if (typeof value === 'string' && idFields.has(field)) return idPrefix + value;
  if (!isRecord(value) && pictureFields.has(field)) return quoted(pictureAddress(value));
  if (!isRecord(value)) return typeof value === 'string' ? withoutPiledMarks(value) : value;
  if ('url' in value && !addressOf(value, field)) return undefined;

  // The data of a submit isn't shown, and is checked when it is sent.
  const fields = Object.entries(value)
    // The renderer would run the sender's regular expression on each input, and a bad one can hang the page.
    .filter(([name]) => name !== 'regex')
    .map(([name, inner]) => [name, name === 'data' ? inner : withSafeAddresses(inner, name)]);
  const safe = Object.fromEntries(fields.filter(([, inner]) => inner !== undefined));
  return 'url' in value ? { ...safe, url: addressOf(value, field) } : safe;
}

function addressOf({ type, url }: Partial<Record<string, unknown>>, field: string): string | undefined {
  const isAction =
    type === 'Action.OpenUrl' && !pictureFields.has(field) && !/sources$|^images$/i.test(field);
  if (isAction) return linkAddress(url);
  return /sources$/i.test(field) ? foreign(url, 'https:') : quoted(pictureAddress(url));
}

/** Escapes an address, which the renderer writes into a style sheet's url('…'), so that it can't end that early. */
const quoted = (address: string | undefined) =>
  address?.replace(/['()\\\s]/g, (sign) => `%${sign.charCodeAt(0).toString(16).padStart(2, '0')}`);
