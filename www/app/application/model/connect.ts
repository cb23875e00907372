import { zamPassword, zamUser } from '../../server/settings/account.ts';
import { WSP } from '../../server/socket/index.ts';
import { handleWSPMessage } from './dispatch.ts';
import { handleWSPStatus } from './session-status.ts';

/** Logs in to the server's web socket with the stored account. */
export function connectToWSP(password = ''): Promise<void> {
  return WSP.login(zamUser(true), password || zamPassword(), handleWSPMessage, handleWSPStatus);
}
