import type { Quendar } from '../app/core/bridge/shell.ts';
import { openTab } from './open-tab.ts';
import { outsideSchemes } from './outside-schemes.ts';

export const outside: Pick<Quendar, 'externalUrl' | 'sendEmail'> = {
  externalUrl: openOutside,
  /** Without the attachment, which a page can't add. */
  sendEmail: (to, subject, body) => openOutside(mailAddress(to, subject, body)),
};

/** Opens an address outside the app. Mails get a tab too: if a web page writes them, it would replace the app. */
export function openOutside(url: string): void {
  const scheme = URL.canParse(url) ? new URL(url).protocol : '';
  if (outsideSchemes.includes(scheme)) openTab(url);
  else console.warn(`"${scheme}" addresses are not opened`);
}

/**
 * The address of a new mail. Names and texts may come from other people: they are escaped, so that they can't add
 * fields.
 */
export function mailAddress(to: string, subject?: string | null, body?: string | null): string {
  const addressees = encodeURIComponent(to).replaceAll('%40', '@').replaceAll('%2C', ',');
  const fields = Object.entries({ subject, body })
    .filter(([, text]) => text)
    .map(([name, text]) => `${name}=${encodeURIComponent(text!.replace(/\r?\n/g, '\r\n'))}`);
  return `mailto:${addressees}${fields.length ? `?${fields.join('&')}` : ''}`;
}
