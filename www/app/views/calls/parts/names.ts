import { Locale } from '../../../core/locale.ts';

/** What screen readers call a button of a call's screen: "Incoming Call Accept Button". */
export function buttonName(screen: string, label: string): string {
  return `${screen} ${label} ${Locale.S.Button}`.trim();
}
