import { app } from '../../app.ts';
import { answer, shell } from '../../shell.ts';

export const EVENT = {
  setUp: 0,
  linked: 1,
  linkFailed: 2,
  channelOpened: 7,
  channelFailed: 8,
  unlinked: 9,
  settingsAsked: 11,
  meetAsked: 12,
  channelClosed: 13,
  detailsAsked: 14,
  meetJoined: 25,
  meetFailed: 26,
  meetShown: 27,
  meetEnded: 29,
  meetLeft: 30,
  headerHeight: 31,
  inviteAsked: 32,
  voiceStarted: 36,
  voiceEnded: 37,
};

export const ERROR = { notLinked: 501, tokenEnded: 505 };

export const sdk = {
  /** The service's address; undefined until it has accepted the app. */
  server: undefined as string | undefined,
  token: undefined as string | undefined,
  /** Whether it works without telling the app anything. */
  isSilent: false,
};

export function report(messageId: number, data: object = {}): void {
  if (!sdk.isSilent) answer(() => app.ANDROID_PLUGIN.onDavavaResult(JSON.stringify({ messageId, data })));
  shell.changed();
}

export function refusal(davavaErrorCode: unknown, davavaErrorMessage: unknown): object {
  return { davavaErrorCode: String(davavaErrorCode), davavaErrorMessage };
}

async function admits(address: string, init: RequestInit): Promise<boolean> {
  const response = await fetch(address, init).catch(() => undefined);
  return Boolean(response?.ok);
}

/** The functions of the native part for the account. */
export const account = {
  /** An app that the service refuses gets no answer. */
  davavaSetup(clientId: string, secret: string, _flag: boolean, _serverType: number, server: string): void {
    const body = JSON.stringify({ clientId, secret });
    void admits(`${server}/native/setup`, { method: 'POST', body }).then((isKnown) => {
      sdk.server = isKnown ? server : undefined;
      if (isKnown) report(EVENT.setUp);
    });
  },

  davavaUnlinkAccount(): void {
    sdk.token = undefined;
    if (sdk.server) report(EVENT.unlinked);
  },

  davavaInitializeUserAccount(token: string): void {
    if (!sdk.server) return report(EVENT.linkFailed, refusal(500, 'The SDK is not set up'));
    void admits(`${sdk.server}/me`, { headers: { Authorization: `Bearer ${token}` } }).then((holds) => {
      if (!holds) return report(EVENT.linkFailed, refusal(401, 'The token does not hold'));
      sdk.token = token;
      report(EVENT.linked);
    });
  },
};
