// The call server's device ids and labels are texts with a few fixed marks in them.

/**
 * The name and the number in a label such as "Desk (2001)": the text before the last parentheses and inside them.
 * Undefined if either is missing.
 */
export function parseLabel(label: string): { name: string; number: string } | undefined {
  const [, name = '', number = ''] = /^(.+)\((.+)\)/s.exec(label) ?? [];
  return name.trim() ? { name: name.trim(), number } : undefined;
}

export function withName(label: string, name: string): string {
  const number = parseLabel(label)?.number;
  return number === undefined ? label : `${name} (${number})`;
}

/**
 * The part of a device id that stays the same when the call server creates the device again. In an id with "/"
 * but without an escaped ">", that is the part before it.
 */
export function baseKey(deviceId: string): string | undefined {
  const slash = deviceId.indexOf('/');
  if (slash < 0) return undefined;
  const end = deviceId.indexOf('&gt;');
  return end < 0 ? deviceId.slice(0, slash + 1) : deviceId.slice(slash + 1, end);
}

/** The number behind an id's last "!"; 0 without one. */
export function deviceIndex(deviceId: string): number {
  return parseInt(/!([^!]*)$/.exec(deviceId)?.[1] ?? '', 10) || 0;
}

/** A number in the form in which the call server lists remote extensions. */
export function bareNumber(number = ''): string {
  return number.replace(/[+*#]/g, '');
}
