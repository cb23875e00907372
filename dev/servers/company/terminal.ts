import { accountOf } from './account.ts';
import type { Company } from './company.ts';
import { notify } from './notify.ts';
import type { Person } from './people.ts';

// The one-number service: a person's number is a terminal, with devices on its lines.

/** The one device behind all remote extensions. */
export const remoteDeviceId = 'remote!0';

export interface Terminal {
  /** The line of the cordless phone, which changes with each logon. 0 while it is logged off. */
  cordlessLine: number;
  lastLine: number;
  /** The device that the current status has made ring. */
  alerting?: string;
}

export const cordlessOf = ({ cordlessLine }: Terminal, { extension }: Person) =>
  cordlessLine
    ? [
        {
          label: `Cordless (${extension})`,
          deviceId: `&lt;line!${cordlessLine}/cordless&gt;`,
          deviceType: 'DeskPhone',
        },
      ]
    : [];

export function setCordless(company: Company, person: Person, isOn: boolean): void {
  const { terminal } = accountOf(company, person);
  terminal.cordlessLine = isOn ? ++terminal.lastLine : 0;
  notify(company, person, 2054);
}

/** Sets whether several remote extensions may be in use at once. */
export function setMultiplicity(company: Company, person: Person, isOn: boolean): void {
  const change = { allowMultiplicityInTSS: isOn, numberConversionInTSS: false };
  Object.assign(accountOf(company, person).info, change);
  notify(company, person, 2061, change);
}
