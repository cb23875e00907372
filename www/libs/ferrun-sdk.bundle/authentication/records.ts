/** The answer of the token endpoint. Keep all of it: fields that aren't named here are needed as well. */
export interface Token {
  access_token: string;
  refresh_token: string;
  token_type: string;
  /** In seconds. */
  expires_in?: number;
  scope?: string;
}

type Role = 'GLOBAL_ADMIN' | 'PARTNER_ADMIN' | 'ACCOUNT_ADMIN' | 'USER' | 'GUEST';

/** Whom a token belongs to. */
export interface Claims {
  principalId: string;
  uniqueUserId: string;
  accountId: string;
  role: Role;
  /** A BCP 47 tag. */
  languageCode?: string;
}

export interface AssumeRoleTokenPostRequest {
  accountId?: string;
  userId?: string;
  role?: Role;
}

export interface PolicyTestRequest {
  /** `action` is a request's method, such as "PUT". */
  resources: { resource: string; action: string }[];
}

export interface PolicyTestResponse {
  /** "ImplicitAllow" and "ExplicitAllow" allow; every other effect refuses. */
  results: { resource: string; action: string; effect: string }[];
}

export interface AuthenticationCalls {
  createToken: { result: Token };
  createGuestToken: { result: Token };
  createTokenWithAssumedRole: { body: AssumeRoleTokenPostRequest; result: Token };
  createAuthorizationCode: { result: { code: string } };
  getClaims: { result: Claims };
  evaluatePolicy: { body: PolicyTestRequest; result: PolicyTestResponse };
}
