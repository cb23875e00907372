import { PSP } from '../softphone/index.ts';

/** Waits until no call needs the softphone, as a new configuration may restart it. */
export async function softphoneIdle(): Promise<void> {
  if (PSP.supported()) await PSP.checkPSPReady(true);
}
