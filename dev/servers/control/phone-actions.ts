import { accountOf } from '../company/account.ts';
import { dialIn } from '../company/calls/index.ts';
import type { Company } from '../company/company.ts';
import type { Person } from '../company/people.ts';
import { Refusal } from '../front/messages.ts';

type Who = { person: string };

/** The actions for all phones except those on desks. */
export function phoneActions(company: Company, personOf: (name: string) => Person) {
  /** Breaks the sockets of one person's softphones, or of all. */
  function cutSoftphones({ person }: Partial<Who> = {}): void {
    const groups = person ? [company.phones.get(personOf(person)) ?? []] : [...company.phones.values()];
    for (const phone of groups.flatMap((phones) => [...phones])) phone.cut?.();
  }

  return {
    cutSoftphones,

    /**
     * Removes a softphone's line from the call server, or restores it. The softphone notices when it registers
     * again.
     */
    setLineGone({ person, gone = true }: Who & { gone?: boolean }): void {
      accountOf(company, personOf(person)).isLineGone = gone;
      if (gone) cutSoftphones({ person });
    },

    /** Causes a mishap, such as "Mobile call", on the phones and desktops with this softphone. */
    befall({ number, mishap }: { number: string; mishap: string }): void {
      const devices = [...company.devices].filter(
        (one) => one.number === number && one.mishaps.includes(mishap),
      );
      if (!devices.length) throw new Refusal(409, `No device at ${number} offers "${mishap}"`);
      for (const device of devices) device.suffer(mishap);
    },

    /** Has the mobile dial the office, for a person who has announced a call through it. */
    dialIn({ person }: Who): void {
      if (!dialIn(company, personOf(person))) throw new Refusal(409, `No call of ${person}'s is expected`);
    },
  };
}
