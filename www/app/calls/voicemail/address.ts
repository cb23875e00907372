import { isPlainPage } from '../../core/build.ts';
import { isDuvo } from './state.ts';

export type FileType = '.pdf' | '.tiff' | '.mp3';

/** The address at which the server gives the message as MP3, whatever it was asked for before. */
export function transformVoicemailUrl(url: string): string {
  if (isDuvo()) return url;
  const plain = ['adpcm', 'gsm610', 'mp3'].reduce(
    (address, encoding) => address.replace(`&encoding=${encoding}`, ''),
    url.replace(/\/message.wav\?/, '/message.mp3?'),
  );
  return `${plain}&encoding=mp3`;
}

export function fileTypeOf(url: string): FileType | undefined {
  const named = (['.pdf', '.tiff', '.mp3'] as const).find((type) => url.toLowerCase().indexOf(type) > 0);
  return named ?? (isDuvo() ? '.mp3' : undefined);
}

/** The address over https; undefined for other schemes. Only a debug page reaches its own server over http. */
export function secureAddress(url: string): string | undefined {
  const address = URL.canParse(url) ? new URL(url) : undefined;
  if (address?.protocol !== 'http:' && address?.protocol !== 'https:') return undefined;
  if (!isPlainPage() || address.origin !== location.origin) address.protocol = 'https:';
  return address.href;
}

/** For logs and alerts: what follows the path may be mailbox and PIN. */
export function shownAddress(url: string): string {
  if (!URL.canParse(url)) return '';
  const { origin, pathname } = new URL(url);
  return origin + pathname;
}
