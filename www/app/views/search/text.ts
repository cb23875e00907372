import { isPhoneNumber } from '../../core/utils/addresses.ts';

/** What the search looks for: in place of a link that somebody has pasted, its number. */
export function searchTextOf(typed: string): string {
  return typed.replace(/^(tel|callto):/i, '');
}

/** What the search offers to dial; empty for a text that is no number. */
export function numberIn(text: string): string {
  const number = text.trim().replace(/^"/, '');
  return isPhoneNumber(number) ? number : '';
}
