import { services } from '../../services/index.ts';
import { t } from '../../services/texts.ts';

/** The breaks of lines in texts from all systems. Word and PowerPoint write a vertical tab for one within a paragraph. */
const breaks = /\r\n?|[\v\f\u2028\u2029]/g;

/** A clipboard's text. If it comes from a chat, the markup beside it tells who is mentioned, but for text messages. */
export function pastedText(clipboard: DataTransfer | null, isSms = false): string {
  let text = clipboard?.getData('text/plain').replace(breaks, '\n') ?? '';
  const markup = isSms ? '' : (clipboard?.getData('text/html') ?? '');
  let from = 0;
  for (const [, id = ''] of markup.matchAll(/itemprop="@([^"]+)"/g)) {
    const name = `@${id === 'here' ? t('wz_chat.here') : services.directory.displayNames.get(id)}`;
    const start = text.indexOf(name, from);
    if (start < 0) continue;
    text = `${text.slice(0, start)}@${id}${text.slice(start + name.length)}`;
    from = start + id.length + 1;
  }
  return text;
}
