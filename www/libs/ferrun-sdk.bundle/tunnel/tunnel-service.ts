import { topicClient } from '../runtime/client.ts';
import { common } from './tunnel-service.g.ts';

/** The gateway that links a customer's site to the platform. */
export class TunnelService extends topicClient('Tunnel', 'platform-api-tunnel', common) {}
