import type { ItemCollection } from '../runtime/utils.ts';

/** Who gets which changes, and how. */
export interface SubscriptionRequest {
  transport: string;
  topic: string;
  /** The MQTT client's id, the push token, or the target of another transport. */
  deviceId?: string;
  /** By which the service knows a phone's app. */
  applicationId?: string;
  /** Restricted regular expressions, found anywhere in the text. */
  subjectFilter?: string;
  methodFilter?: string;
  /** A JSONPath expression. */
  publicationFilter?: string;
  /** Comes back with the subscription. */
  context?: unknown;
  expiryDateTime?: Date | string;
  /** The service keeps a history of the deliveries. */
  recordNotifications?: boolean;
  /** The chat library's build only, like the next. */
  publicationTimeToLiveSeconds?: number;
  batchReceive?: boolean;

  /** How a phone shows the push: texts, or the keys of translated ones with their arguments. */
  title?: string;
  titleKey?: string;
  titleArgs?: string[];
  body?: string;
  bodyKey?: string;
  bodyArgs?: string[];
  iconKey?: string;
  color?: string;
  soundKey?: string;
  threadId?: string;
  actionKey?: string;
}

/** A subscription as the service keeps it. Times are ISO 8601 texts. */
export interface Subscription extends SubscriptionRequest {
  subscriptionId: string;
  expiryDateTime?: string;
  createdOn: string;
  modifiedOn: string;
}

/** A change of a service's resource. */
export interface Publication {
  /** One for each service. */
  topic: string;
  /** The resource's path. */
  subject: string;
  method: 'POST' | 'PUT' | 'DELETE';
  /** The resource as its service returns it. */
  content?: unknown;
  subscription?: { subscriptionId: string };
}

export interface NotificationsCalls {
  createConnection: { body: { transport: 'websocket' }; result: { websocketUrl: string } };
  createSubscription: { body: SubscriptionRequest; result: Subscription };
  getSubscription: { result: Subscription };
  getSubscriptions: { result: ItemCollection<Subscription> };
  updateSubscription: { body: { expiryDateTime: Date | string }; result: Subscription };
}
