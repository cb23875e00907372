import { uniqBy } from 'es-toolkit';
import { Locale } from '../../core/locale.ts';
import { format } from '../../core/namespace.ts';
import { kindOf } from '../../core/notice-kinds.ts';
import type { Entry } from './entry.ts';

/** A notice as the platform shows it. */
export interface Notice extends Entry {
  title: string;
}

/** The words of a notice that stands by itself, as on all platforms but Windows. */
export function singleNotice(entry: Entry): Notice {
  if (kindOf(entry.type).isChat) return { ...entry, title: entry.text, text: entry.options.message ?? '' };
  return { ...entry, title: countTitle([entry]) };
}

/** Merges all notices of a kind, the oldest first, into one. It doesn't pop up again when one was removed. */
export function mergedNotice(entries: readonly Entry[], hasShrunk = false): Notice {
  const last = entries.at(-1)!;
  const { isChat, single = last.type } = kindOf(last.type);
  const distinct = uniqBy(entries, ({ id }) => id);
  const [count, names] = [countTitle(entries), namesText(distinct) ?? last.text];
  const quietly = hasShrunk && { suppressPopup: true, allowForeground: true, collateOnly: true };
  const options = { ...quietly, ...last.options };
  const isAlone = entries.length === 1;
  const collated = (collatedTitle: string, collatedText: string) => ({
    ...last,
    type: single,
    options: {
      ...options,
      collatedTitle,
      collatedText,
      collatedType: last.type,
      collatedId: distinct.length > 1 ? 'none' : last.id,
      clearOnDismiss: true,
    },
  });

  if (isChat) {
    const message = last.options.message ?? '';
    if (hasShrunk) {
      return {
        ...last,
        options: { ...options, flashTaskbar: false },
        ...both(names, isAlone ? message : count),
      };
    }
    return { ...(isAlone ? { ...last, options } : collated(names, count)), ...both(last.text, message) };
  }
  if (last.type === 'requestpresence' && !isAlone) return { ...collated(count, names), title: count };
  return { ...last, options, title: count, text: names };
}

const both = (title: string, text: string) => ({ title: title || text, text: text || title });

function countTitle(entries: readonly Entry[]): string {
  const [one, many] = kindOf(entries[0]!.type).title ?? [];
  const key = (entries.length === 1 && one) || many;
  return key ? format(Locale.S[key], entries.length) : '';
}

function namesText(distinct: readonly Entry[]): string | undefined {
  const key = kindOf(distinct[0]!.type).text?.[Math.min(distinct.length, 3) - 1];
  if (!key) return undefined;
  return format(
    Locale.S[key],
    distinct[0]!.text,
    distinct.length > 2 ? distinct.length - 1 : distinct[1]?.text,
  );
}
