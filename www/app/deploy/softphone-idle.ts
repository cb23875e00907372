import { PSP } from '../softphone/index.ts';

/** A configuration may restart the softphone: whoever fetches one waits until no call needs it. */
export async function softphoneIdle(): Promise<void> {
  if (PSP.supported()) await PSP.checkPSPReady(true);
}
