import type { Subscription, SubscriptionRequest } from '../notifications/records.ts';

/** The argument of `subscribe`: a request, or a subscription that is to be made again. */
export interface SubscribeParams extends SubscriptionRequest {
  /** Another name for `deviceId`. */
  targetDevice?: string;
}

/** The fields that the service accepts. The chat library's build adds its own. */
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

/** The request as it is sent: only the accepted fields, as callers' records have more. */
export function subscriptionParams({ targetDevice, ...given }: SubscribeParams): SubscriptionRequest {
  const record = { ...given, deviceId: given.deviceId || targetDevice };
  return Object.fromEntries(
    subscriptionFields.map((name) => [name, record[name]]),
  ) as unknown as typeof record;
}

/** The subscription as the service has it now. Its answer may leave out what it was told. */
export function asKept(told: object, answer: Partial<Subscription> | undefined): Subscription {
  const said = Object.entries(answer ?? {}).filter(([, value]) => value !== null);
  const kept = { ...JSON.parse(JSON.stringify(told)), ...Object.fromEntries(said) };
  // A proxy may have answered with a page of its own.
  if (!kept.subscriptionId) throw new Error('The service has named no subscription');
  return kept;
}
