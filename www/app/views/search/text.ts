import { asTyped } from '../../core/text/phone-text.ts';
import { isPhoneNumber } from '../../core/text/addresses.ts';

/** What the search looks for: in place of a link that somebody has pasted, its number. Any keyboard's digits will do. */
export function searchTextOf(typed: string): string {
  const text = typed.replace(/^(tel|callto):/i, '');
  return isPhoneNumber(text) ? asTyped(text) : text;
}

/** What the search offers to dial; empty for a text that is no number. */
export function numberIn(text: string): string {
  const number = text.trim().replace(/^"/, '');
  return isPhoneNumber(number) ? number : '';
}
