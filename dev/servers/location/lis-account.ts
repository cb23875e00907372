/** What a host must know to use the location information service. No account of the app names it. */
export const lisAccount = { token: 'lis-token-of-the-company', zone: 'zone-1' };
