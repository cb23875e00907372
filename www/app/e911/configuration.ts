import type { LocationProviderConfig } from '../../libs/raybaum-location/model/records.ts';
import type { USER } from '../server/user/index.ts';

type Account = typeof USER.account;
type Line = { type?: string | undefined; number?: string | undefined; zrgSipUserName?: string | undefined };

export const isVirtual = (account: Account): boolean => account.virtualEnvironment === 'enabled';

/**
 * How the account's location provider is asked. Undefined for an unknown kind, and for Intrado without a softphone, by
 * which it knows its subscribers.
 */
export function configurationOf(
  account: Account,
  email: string | undefined,
  destinations: readonly Line[],
): LocationProviderConfig | undefined {
  const { raybaumUrl, raybaumSecret: secret = '', heldOrdId = '', internalFqdn = '' } = account;
  const url = raybaumUrl?.replace(/\/+$/, '') ?? '';
  const kind = account.locationServerType?.toLowerCase();
  if (kind === 'redsky') {
    return { type: 'RedSky', params: { url, heldOrgId: heldOrdId, userId: email ?? '', secret } };
  }
  const softphone = destinations.find(({ type }) => type === 'SoftPhone');
  if (kind !== 'intrado' || !softphone) return undefined;
  const userId = (softphone.zrgSipUserName ? softphone.zrgSipUserName.split('@')[0] : softphone.number) ?? '';
  const params = {
    url,
    fqdnUrl: internalFqdn,
    userId,
    accountId: heldOrdId,
    token: secret,
    subscriberId: userId,
  };
  return { type: 'Intrado', params };
}
