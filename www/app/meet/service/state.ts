export const DavavaServerTypeEnum = { SANDBOX: 0, PRODUCTION: 1 } as const;

export const DavavaLoginFailReasons = {
  FAIL_REASON_INIT_ACCOUNT_FAILED: 'FAIL_REASON_INIT_ACCOUNT_FAILED',
} as const;

/** Where the collaboration service lies and how it is set up, as the client service server tells it. */
export interface ChannelDeployment {
  _links?: Partial<Record<'apiUrl' | 'channelServerUrl' | 'wssUrl', { href: string }>>;
  mode?: string;
  clientId?: string;
  orgId?: string;
  meetType?: string;
  quilloEnabled?: boolean;
}

export const service = {
  /** Each base ends with "/". */
  apiBase: null as string | null,
  serverBase: null as string | null,
  deployment: undefined as ChannelDeployment | undefined,
  token: '',
  /** The service's native views are in a voice call of their own. */
  isVoipActive: false,
};

/** What a bridged request gives where the server doesn't offer the operation. */
export const NOT_OFFERED = 501;
