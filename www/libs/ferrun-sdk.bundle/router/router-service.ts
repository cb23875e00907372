import { topicClient, type ClientParams } from '../runtime/client.ts';
import { common } from './router-service.g.ts';

/** Assigns calls, chats and other work to the people who handle it. */
export class RouterService extends topicClient('Router', 'platform-api-router', common) {
  /** The router has its own version. It is also written into the caller's record, unless that has one. */
  constructor(params: ClientParams = {}) {
    params.version ||= '2018-03-03';
    super(params);
  }
}
