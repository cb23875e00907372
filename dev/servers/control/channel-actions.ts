import { comment, enter, record, type Collaboration, type Deed } from '../company/channels.ts';
import type { Company } from '../company/company.ts';
import { notify } from '../company/notify.ts';
import type { Person } from '../company/people.ts';

/** The actions for team channels. */
export function channelActions(company: Company, personOf: (name: string) => Person) {
  const service = company.collaboration;
  const tellPages = () => service.watchers.forEach((watcher) => watcher());
  const notifyAll = (command: number) => {
    for (const person of new Set([...company.sessions].map((session) => session.person)))
      notify(company, person, command);
  };

  return {
    /** Has a member post a text, or do anything else, in the channel of this name. */
    postInChannel({
      from,
      channel: name,
      text = '',
      ...deed
    }: { from: string; channel: string; text?: string } & Partial<Deed>) {
      const person = personOf(from);
      const id = [...service.channels.values()].find((each) => each.name === name)?.id;
      const todo = { objectType: 'todo', displayName: text };
      const plain = !deed.verb || deed.verb === 'post' ? comment(text) : { verb: deed.verb, object: todo };
      record(service, enter(service, id, person, 'member').channel, person, { ...plain, ...deed });
    },
    endChannelTokens(): void {
      service.tokens.clear();
      tellPages();
    },
    /** Tells the clients to ask for their tokens. */
    announceChannelTokens(): void {
      notifyAll(2024);
    },
    /** Changes who runs the channels' meets. Clients restart, and then read the new setting. */
    setMeetType({ meetType }: Pick<Collaboration, 'meetType'>): void {
      service.meetType = meetType;
      notifyAll(2029);
    },
    setChannelFaults(faults: Partial<Collaboration['faults']>): void {
      Object.assign(service.faults, faults);
      tellPages();
    },
  };
}
