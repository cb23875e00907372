import { topicClient } from '../runtime/client.ts';
import { common } from './carrier-service.g.ts';

/** Telephone carriers, their numbers and trunks, and a site's orders with them. */
export class CarrierService extends topicClient('Carrier', 'platform-api-carrier', common) {}
