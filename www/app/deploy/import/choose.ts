import type { Destination } from '../../server/user/numbers/destination-record.ts';
import type { Deployment } from '../self/entries.ts';
import type { ImportCredentials } from './credentials.ts';
import { ERROR, ImportFailure } from './failure.ts';

export interface Choice {
  deployTarget: Deployment;
  deployDest: Destination | undefined;
}

/** Which of the user's deployments is this client's. Throws an `ImportFailure` where that can't be told. */
export function chooseDeployment(credentials: ImportCredentials, list: Deployment[]): Choice {
  if (!list.length) throw new ImportFailure(ERROR.MISSING_DEPLOYMENT, { credentials });
  const { destinations = [], sipUserName, zrgSipUserName, autoDeploy } = credentials;
  const mismatch = (more: Partial<ImportFailure> = {}) =>
    new ImportFailure(ERROR.DEPLOYMENT_MISMATCH, { credentials, ...more });

  const line =
    destinations.find((each) => zrgSipUserName && each.zrgSipUserName === zrgSipUserName) ??
    destinations.find((each) => sipUserName && each.sipUserName === sipUserName);
  if (line) {
    const deployTarget = list.findLast(({ dn }) => dn === line.number);
    if (!deployTarget) throw mismatch();
    return { deployTarget, deployDest: line };
  }

  if (sipUserName || autoDeploy) {
    const withoutNumber = sipUserName ? undefined : list.find(({ dn }) => !dn);
    if (!withoutNumber) throw mismatch({ deployData: list, destinations });
    return { deployTarget: withoutNumber, deployDest: undefined };
  }

  if (list.length > 1) throw mismatch({ deployments: list, destinations });
  const only = list[0]!;
  return { deployTarget: only, deployDest: destinations.find(({ number }) => only.dn && number === only.dn) };
}
