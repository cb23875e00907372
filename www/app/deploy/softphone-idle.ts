import { neighbours } from '../neighbours.ts';

/** A configuration may restart the softphone: whoever fetches one waits until no call needs it. */
export async function softphoneIdle(): Promise<void> {
  const { PSP } = neighbours;
  if (PSP?.supported()) await PSP.checkPSPReady(true);
}
