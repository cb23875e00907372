import { grantFor } from '../company/cloud.ts';
import type { Company } from '../company/company.ts';
import type { Person } from '../company/people.ts';
import { allSamples } from '../company/showcase/index.ts';
import { post, type Stage } from '../company/showcase/samples.ts';
import { Refusal } from '../front/messages.ts';

interface Where {
  from: string;
  /** A stream's name. */
  stream: string;
}

/** The actions for special messages on the cloud: files, calls, places and cards. */
export function showcaseActions({ cloud }: Company, personOf: (name: string) => Person) {
  const editPolicies = cloud.policies;

  function stageOf({ from, stream }: Where): Stage {
    const person = personOf(from);
    const room = cloud.rooms.of(person.guid).find(({ record }) => record.name === stream);
    if (!room) throw new Refusal(404, `${person.firstName} is in no stream "${stream}"`);
    return { cloud, room, from: grantFor(person) };
  }

  return {
    postSample({ sample, ...where }: Where & { sample: keyof typeof allSamples }) {
      if (!Object.hasOwn(allSamples, sample)) throw new Refusal(404, `There is no sample "${sample}"`);
      return allSamples[sample](stageOf(where));
    },
    /** Posts a message of any type with any body, even one that no client would send. */
    postRaw: ({ contentType, body, ...where }: Where & { contentType: string; body: string | object }) =>
      post(stageOf(where), contentType, body),
    /** Loses the latest file of the stream without telling anybody. */
    loseFile(where: Where): void {
      const { files } = stageOf(where).room;
      if (!files.delete([...files.keys()].at(-1) ?? '')) throw new Refusal(409, 'The stream has no file');
    },
    expireTokens: () => cloud.tokens.revokeAccess(),
    /** Decides whether messages may be edited. Clients ask for that when they start. */
    allowEdits: ({ allowed }: { allowed: boolean }) => void (cloud.policies = allowed ? editPolicies : []),
  };
}
