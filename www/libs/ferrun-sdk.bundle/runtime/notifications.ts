import { common } from '../notifications/notifications-service.g.ts';
import { client } from './client.ts';

/** The service that hands changes of other services' resources to whoever subscribed to them. */
export class NotificationsService extends client('Notifications', common) {}
