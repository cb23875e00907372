import type { Quendar } from '../app/core/bridge/shell.ts';
import { openTab } from './open-tab.ts';
import { outsideSchemes } from './outside-schemes.ts';

export const outside: Pick<Quendar, 'externalUrl' | 'sendEmail'> = {
  externalUrl: openOutside,
  /** A page cannot attach a file. */
  sendEmail: (to, subject, body) => openOutside(mailAddress(to, subject, body)),
};

/** Mails go to a tab too: where a web page writes them, it would take the app's place. */
export function openOutside(url: string): void {
  const scheme = URL.canParse(url) ? new URL(url).protocol : '';
  if (outsideSchemes.includes(scheme)) openTab(url);
  else console.warn(`"${scheme}" addresses are not opened`);
}

/** Names and texts come from other people too: escaped, they add no fields of their own. */
export function mailAddress(to: string, subject?: string | null, body?: string | null): string {
  const addressees = encodeURIComponent(to).replaceAll('%40', '@').replaceAll('%2C', ',');
  const fields = Object.entries({ subject, body })
    .filter(([, text]) => text)
    .map(([name, text]) => `${name}=${encodeURIComponent(text!.replace(/\r?\n/g, '\r\n'))}`);
  return `mailto:${addressees}${fields.length ? `?${fields.join('&')}` : ''}`;
}
