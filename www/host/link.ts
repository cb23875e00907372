/**
 * A page address may bring the app something to open: `?open=` and any link that the app knows, escaped
 * (`?open=dravix%3A%2F%2Fchannel`), or `?code=…&state=…`, with which the cloud sign-in sends its user back.
 * Gives it as the open request that the app reads, and the query without it.
 */
export function takeLink(query: string): { link: string; rest: string } {
  const parts = query.slice(1).split('&').filter(Boolean);
  const isNamed = (part: string, ...names: string[]) => names.some((name) => part.startsWith(`${name}=`));
  const open = parts.find((part) => isNamed(part, 'open'));
  const signIn = parts.some((part) => isNamed(part, 'code'))
    ? parts.filter((part) => isNamed(part, 'code', 'state')).sort()
    : [];
  const rest = parts.filter((part) => part !== open && !signIn.includes(part));
  return {
    link: signIn.length ? `//?${signIn.join('&')}` : unescaped(open?.slice('open='.length) ?? ''),
    rest: rest.length ? `?${rest.join('&')}` : '',
  };
}

/** Decodes a text. People also type such addresses: with a stray "%", the text stays as it is. */
function unescaped(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
