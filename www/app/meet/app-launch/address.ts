type MeetingType = 'home' | 'screenshare' | 'adhoc' | 'scheduled';

/** What the meetings app is to do. */
export interface LaunchRequest {
  /** None for a join link. */
  type?: MeetingType;
  conversationId?: string;
  /** Cloud user ids, joined by commas. */
  participantsGuid?: string;
  /** The addresses of those without a cloud user, joined by commas. */
  participantsEmail?: string;
  /** Not everybody could be named: the app asks whom to invite. */
  invitePrompt?: boolean;
  /** Path and query of a meeting's link, below the app's address. */
  joinLink?: string;
  /** Where the app takes a desktop's code, if not at its launch page. */
  url?: string;
}

/** What identifies the user to the meetings app. */
export interface Proof {
  signsInAtCloud: boolean;
  code?: string;
  user?: { userId: string; accountId: string };
}

/** Escapes a value, but not the signs that lists of ids and addresses consist of. */
function escape(value: string | true): string {
  return encodeURIComponent(value).replaceAll('%2C', ',').replaceAll('%40', '@');
}

/** Whether a link stays at the app. It comes from somebody else, and the code that goes with it is the user's login. */
export function staysBelow(base: string, joinLink: string): boolean {
  return URL.canParse(joinLink, base) && new URL(joinLink, base).href.startsWith(base);
}

export function launchAddress(base: string, request: LaunchRequest, proof: Proof): string {
  if (request.joinLink !== undefined) return base + withCode(request.joinLink, proof.code);
  const { type } = request;
  // The state passes through the cloud's sign-in, which takes one layer of escapes off.
  const kind = type === 'home' && proof.signsInAtCloud ? 'state=launchType%253Dhome' : `launchType=${type}`;
  const parameters = Object.entries({
    parentConversationId: request.conversationId,
    participants: request.participantsGuid,
    emailAddresses: request.participantsEmail,
    loginId: proof.user?.userId,
    accountId: proof.user?.accountId,
    code: proof.code,
    invitePrompt: request.invitePrompt,
  }).map(([name, value]) => (value ? `&${name}=${escape(value)}` : ''));
  return `${base}launch?${kind}${parameters.join('')}`;
}

function withCode(link: string, code: string | undefined): string {
  if (!code) return link;
  const [place = ''] = link.split('#');
  return `${place}${place.includes('?') ? '&' : '?'}code=${escape(code)}${link.slice(place.length)}`;
}

/** The redirect address, to which a desktop's code is bound. */
export function redirectAddress(base: string, { url, type }: LaunchRequest): string {
  if (url) return url.replace(/\?[^?]*$/, '');
  return type ? `${base}launch` : base;
}
