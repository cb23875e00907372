import { send } from '../../core/bus.ts';
import { USER } from '../../server/user/index.ts';
import { PSP } from '../../softphone/index.ts';

/** An update that waits for the end of a call. */
let isPending = false;

/** The administrator lets the client update itself, or no longer. */
export function onClientUpdate({ updatefromCloud }: { updatefromCloud: string }): void {
  USER.account.upgradeFromCloud = updatefromCloud;
  if (updatefromCloud !== 'true') return;
  if (PSP.isActiveCall()) isPending = true;
  else announce();
}

/** The softphone says that a call has ended; another may go on. */
export function callEnded(): void {
  if (!isPending || PSP.isActiveCall()) return;
  isPending = false;
  announce();
}

const announce = () => send('updateClient');
