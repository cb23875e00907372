import type { ItemCollection } from '../runtime/utils.ts';

/** Which changes a subscriber gets, and in which way. */
export interface SubscriptionRequest {
  transport: string;
  topic: string;
  /** The MQTT client's id, the push token, or the target of another transport. */
  deviceId?: string;
  /** The id by which the service knows a phone's app. */
  applicationId?: string;
  /** Restricted regular expressions, which may match any part of the text. */
  subjectFilter?: string;
  methodFilter?: string;
  /** A JSONPath expression. */
  publicationFilter?: string;
  /** Any value. The subscription has it again. */
  context?: unknown;
  expiryDateTime?: Date | string;
  /** Whether the service keeps a history of the deliveries. */
  recordNotifications?: boolean;
  /** This and the next field exist only in the chat library's build. */
  publicationTimeToLiveSeconds?: number;
  batchReceive?: boolean;

  /** The push as a phone shows it: texts, or keys of translated texts with their arguments. */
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
  /** The service's topic. */
  topic: string;
  /** The resource's path. */
  subject: string;
  method: 'POST' | 'PUT' | 'DELETE';
  /** The resource, as its service returns it. */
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
