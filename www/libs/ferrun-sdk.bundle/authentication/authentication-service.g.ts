import { del, form, get, post, put } from '../runtime/table.ts';

/** The authentication service's operations. */
export const common = {
  getApplicationByClientId: get('/applications', ['clientId'], ['clientId=client_id']),
  createAuthorizationCode: form('/authorize', ['clientId', 'responseType'], ['clientId=client_id', 'responseType=response_type', 'scope', 'username', 'password', 'accountId=account_id', 'redirectUri=redirect_uri', 'nonce', 'sessionState=session_state', 'codeChallengeMethod=code_challenge_method', 'codeChallenge=code_challenge', 'idTokenHint=id_token_hint', 'targetClientId=target_client_id']),
  getSpec: get('/_spec'),
  createIdentityProvider: post('/identityProviders', ['body']),
  deleteIdentityProvider: del('/identityProviders/{identityProviderId}'),
  getIdentityProvider: get('/identityProviders/{identityProviderId}'),
  getIdentityProviders: get('/identityProviders'),
  saml2Logout: form('/saml2/logout', ['username'], ['username', 'accountId=account_id']),
  saml2Response: form('/saml2/{accountId}/cs', ['sAMLResponse', 'relayState'], ['sAMLResponse=SAMLResponse', 'relayState=RelayState']),
  saml2Start: form('/saml2/start', ['username', 'clientId', 'redirectUri'], ['username', 'clientId=client_id', 'redirectUri=redirect_uri', 'accountId=account_id', 'scope', 'forceAuthn=force_authn', 'state', 'codeChallenge=code_challenge', 'codeChallengeMethod=code_challenge_method']),
  updateIdentityProvider: put('/identityProviders/{identityProviderId}', ['body']),
  evaluatePolicy: post('/policy-test', ['body']),
  getSsoProviders: get('/sso', [], ['clientId=client_id']),
  loginSsoProvider: get('/sso/{providerId}', ['clientId', 'redirectUri'], ['clientId=client_id', 'redirectUri=redirect_uri', 'action', 'scopes', 'accountId', 'userId', 'accessCode']),
  loginSsoProviderCallback: get('/sso/{providerId}/callback'),
  getStatus: get('/_status'),
  createGuestToken: form('/guest/token', [], ['accountId', 'accessCode', 'principalId', 'name', 'guestEmail', 'clientId=client_id']),
  createToken: form('/token', ['grantType'], ['grantType=grant_type', 'accountId=account_id', 'username', 'password', 'clientId=client_id', 'clientSecret=client_secret', 'token', 'refreshToken=refresh_token', 'code', 'redirectUri=redirect_uri', 'scope', 'principalId', 'uniqueUserId', 'userId', 'name', 'role', 'email', 'emailVerified', 'phone', 'phoneVerified', 'mobile', 'mobileVerified', 'extension', 'extensionVerified', 'photoUrl', 'profileHeaderUrl', 'languageCode', 'loginId', 'siteId', 'codeVerifier=code_verifier']),
  createTokenWithAssumedRole: post('/assume-role/token', ['body']),
  getClaims: get('/token'),
} as const;

/** Those that only the chat library's build has. */
export const embeddedOnly = {
  createClientApplication: post('/applications', ['body?']),
  deleteClientApplication: del('/applications/{applicationId}', ['body']),
  getApplicationAccountInfoByClientId: get('/applications/{applicationId}'),
  updateClientApplication: put('/applications/{applicationId}', ['body?']),
} as const;
