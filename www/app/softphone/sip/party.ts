import JsSIP from 'jssip';
import type { RTCSession } from 'jssip/lib/RTCSession.js';
import type { IncomingRequest, IncomingResponse } from 'jssip/lib/SIPMessage.js';
import { shortText } from '../../core/text/long-text.ts';
import { numberIn } from './addresses.ts';

/** Who is at the other end of a call: as they say, and as the call server vouches for them. */
export interface Party {
  remotePartyNumber: string;
  remotePartyName: string;
  pAssertedIdentityName: string;
  pAssertedIdentityNumber: string;
}

/** In characters: several people with their addresses. */
const LONGEST_HEADER = 2000;

export function partyOf({ remote_identity: { display_name: name, uri } }: RTCSession): Party {
  const number = shortText(numberIn(uri));
  return {
    remotePartyName: shortText(name ?? ''),
    remotePartyNumber: number === 'anonymous' ? '' : number,
    pAssertedIdentityName: '',
    pAssertedIdentityNumber: '',
  };
}

/** Reads the call server's word on who is there (P-Asserted-Identity). None where the message has no such header. */
export function identityIn(
  message: Pick<IncomingRequest | IncomingResponse, 'getHeaders'>,
): Partial<Party> | undefined {
  const identity = message
    .getHeaders('P-Asserted-Identity')
    .flatMap(
      (header) => header.slice(0, LONGEST_HEADER).match(/(?:"(?:[^"\\]|\\.)*"|<[^>]*>|[^,"<])+/g) ?? [],
    )
    .map((each) => JsSIP.NameAddrHeader.parse(each.trim()))
    .find(Boolean);
  return (
    identity && {
      pAssertedIdentityName: shortText(identity.display_name ?? ''),
      pAssertedIdentityNumber: shortText(numberIn(identity.uri)),
    }
  );
}
