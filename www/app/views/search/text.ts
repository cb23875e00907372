import { isPhoneNumber } from '../../core/utils/addresses.ts';

/** A link that somebody has pasted stands for its number. */
export function searchTextOf(typed: string): string {
  return typed.replace(/^(tel|callto):/i, '');
}

/** What the search offers to dial; empty for a text that is no number. */
export function numberIn(text: string): string {
  const number = text.trim().replace(/^"/, '');
  return isPhoneNumber(number) ? number : '';
}
