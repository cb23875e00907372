import type { SubscriptionRequest } from '../notifications/records.ts';

/** What `subscribe` takes: a request, or a subscription that is to be made once more. */
export interface SubscribeParams extends SubscriptionRequest {
  /** Stands for `deviceId`. */
  targetDevice?: string;
}

/** All that the service takes. The chat library's build adds its own. */
export const subscriptionFields: (keyof SubscriptionRequest)[] = [
  'deviceId',
  'applicationId',
  'transport',
  'topic',
  'subjectFilter',
  'methodFilter',
  'publicationFilter',
  'context',
  'expiryDateTime',
  'recordNotifications',
  'title',
  'titleKey',
  'titleArgs',
  'body',
  'bodyKey',
  'bodyArgs',
  'iconKey',
  'color',
  'soundKey',
  'threadId',
  'actionKey',
];

/** The request as it goes out: callers' records hold more than that. */
export function subscriptionParams({ targetDevice, ...given }: SubscribeParams): SubscriptionRequest {
  const record = { ...given, deviceId: given.deviceId || targetDevice };
  return Object.fromEntries(
    subscriptionFields.map((name) => [name, record[name]]),
  ) as unknown as typeof record;
}
