import { topicClient, type ClientParams } from '../runtime/client.ts';
import { common } from './router-service.g.ts';

/** Hands calls, chats and other work to whoever is to handle it. */
export class RouterService extends topicClient('Router', 'platform-api-router', common) {
  /** The router has a version of its own. A caller's record without one holds it afterwards. */
  constructor(params: ClientParams = {}) {
    params.version ||= '2018-03-03';
    super(params);
  }
}
