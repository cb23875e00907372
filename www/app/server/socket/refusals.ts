/** What the client does after a refused login. */
interface Reaction {
  /** Whether to end the attempts, as the credentials are no longer valid. */
  stops: boolean;
  /** Whether to call the login's status handler, which decides what comes next. */
  tells: boolean;
  announces: boolean;
  /** Whether to ask for a new token. */
  renews: boolean;
}

const reactions = {
  credentials: { stops: true, tells: true, announces: true, renews: false },
  /** The server could not reach the cloud sign-in. This says nothing about the token. */
  signInDown: { stops: false, tells: false, announces: true, renews: false },
  freshToken: { stops: false, tells: true, announces: false, renews: false },
  oldToken: { stops: true, tells: false, announces: true, renews: true },
  other: { stops: false, tells: true, announces: true, renews: false },
} satisfies Record<string, Reaction>;

const ACCOUNT_CHANGED = ['LOGIN_ID_CHANGED', 'PASSWORD_CHANGED', 'ACCOUNT_INACTIVE'];

interface Refusal {
  code: string | undefined;
  reason: string | undefined;
  /** Whether the account signs in through the cloud platform. */
  isCloud: boolean;
  /** Whether the account's token was renewed only just now. */
  isFresh: boolean;
}

export function reactionTo({ code = '', reason, isCloud, isFresh }: Refusal): Reaction {
  if (ACCOUNT_CHANGED.includes(code)) return reactions.credentials;
  if (code === 'PRIMARY_EMAIL_CHANGED' && isCloud) return reactions.credentials;
  if (code !== 'AUTHENTICATION_FAILED') return reactions.other;
  if (!isCloud) return reactions.credentials;
  if (reason) return reactions.signInDown;
  return isFresh ? reactions.freshToken : reactions.oldToken;
}
