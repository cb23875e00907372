import { accountOf } from '../company/account.ts';
import { dialIn } from '../company/calls/index.ts';
import type { Company } from '../company/company.ts';
import type { Person } from '../company/people.ts';
import { Refusal } from '../front/messages.ts';

type Who = { person: string };

/** A person's phones besides the one on their desk. */
export function phoneActions(company: Company, personOf: (name: string) => Person) {
  /** Breaks off the sockets of one person's softphones, or of all. */
  function cutSoftphones({ person }: Partial<Who> = {}): void {
    const groups = person ? [company.phones.get(personOf(person)) ?? []] : [...company.phones.values()];
    for (const phone of groups.flatMap((phones) => [...phones])) phone.cut?.();
  }

  return {
    cutSoftphones,

    /** Takes a softphone's line out of the call server, or puts it back. The softphone learns it when it returns. */
    setLineGone({ person, gone = true }: Who & { gone?: boolean }): void {
      accountOf(company, personOf(person)).isLineGone = gone;
      if (gone) cutSoftphones({ person });
    },

    /** Lets something befall the phones and desktops with this softphone, such as "Mobile call". */
    befall({ number, mishap }: { number: string; mishap: string }): void {
      const devices = [...company.devices].filter(
        (one) => one.number === number && one.mishaps.includes(mishap),
      );
      if (!devices.length) throw new Refusal(409, `No device at ${number} offers "${mishap}"`);
      for (const device of devices) device.suffer(mishap);
    },

    /** The mobile of somebody who has asked to call through dials the office. */
    dialIn({ person }: Who): void {
      if (!dialIn(company, personOf(person))) throw new Refusal(409, `No call of ${person}'s is expected`);
    },
  };
}
