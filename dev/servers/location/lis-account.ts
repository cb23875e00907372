/** The credentials for the location information service. No account of the app has them. */
export const lisAccount = { token: 'lis-token-of-the-company', zone: 'zone-1' };
