import { t, translations } from '../services/texts.ts';
import type { InfoButton } from './contract.ts';

export interface Tab extends InfoButton {
  title: string;
  titleSingular?: string;
  /** Marks the host's children that a generic tab shows. */
  genericAttribute?: string;
}

const defaults = new Map<string, { titleKey: string; imgName?: string }>([
  ['allAttachments', { titleKey: 'wz_chat.files', imgName: 'generic-doc' }],
  ['images', { titleKey: 'wz_chat.images' }],
  ['participants', { titleKey: 'wz_chat.members', imgName: 'participant' }],
  ['notifications', { titleKey: 'wz_chat.notifications' }],
]);

const slots = 5;
const slotAttribute = (number: number) => `chat-info-generic-${number}`;

/** The host's buttons with what they leave open filled in. Text messages carry no files. */
export function tabsOf(buttons: readonly InfoButton[], hasSmsMember: boolean): Tab[] {
  let generics = 0;
  const tabs = buttons.map((button): Tab => {
    const { titleKey, imgName } = defaults.get(button.type) ?? {};
    return {
      ...button,
      title: button.title || (titleKey ? t(titleKey) : ''),
      ...(!button.imgSrc && !button.imgName && { imgName }),
      ...(button.type === 'participants' && !button.title && { titleSingular: t('wz_chat.member') }),
      ...(button.type === 'generic' && { genericAttribute: slotAttribute(++generics) }),
    };
  });
  return tabs.filter(({ type }) => !hasSmsMember || type !== 'allAttachments');
}

/** Slot k has its place at position k + 1: hosts put their tabs behind members and files. */
export function slotAt(position: number, { genericAttribute }: Tab): string | undefined {
  const number = position - 1;
  return number <= slots && genericAttribute === slotAttribute(number) ? genericAttribute : undefined;
}

/** A noun as it is written inside a sentence. German keeps its capital. */
export const noun = (word: string, language = translations.language): string =>
  /de/i.test(language) ? word : word.toLowerCase();

/** Languages in which a noun has another form after a number than in a title. */
const bendsAfterNumbers = /^(fi|pl|ru)\b/i;

export function membersText({ title, titleSingular }: Tab, total: number): string {
  if (bendsAfterNumbers.test(translations.language)) return String(total);
  return noun(`${total} ${(total === 1 && titleSingular) || title}`);
}
