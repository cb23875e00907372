import { escapeRegExp } from 'es-toolkit';
import type { Subscription } from '../../../libs/ferrun-sdk.bundle/notifications/records.ts';
import type { SubscriptionResource } from '../../../libs/ferrun-sdk.bundle/runtime/topic.ts';
import { build } from '../../core/build.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import type { FerrunNotificationService as Service } from '../channel/notification-service.ts';
import { builderOf, LIFETIME } from '../channel/subscription.ts';
import { ownId } from '../state.ts';

/** A kind of push: the changes that it is about, and the test that they must pass. */
interface Kind {
  resources: SubscriptionResource[];
  test: string;
}

/** What an iPhone shows until the app has read the push. */
const appleTexts = {
  titleKey: '%@',
  titleArgs: ['Dravix user'],
  bodyKey: '%@',
  bodyArgs: ['New message received'],
  soundKey: 'default',
};

export function getMobileTransport(): string {
  return build.ios ? 'apns' : build.android ? 'fcm' : '';
}

/** Messages in conversations; in streams only mentions and invitations to meetings. */
function kinds(): Kind[] {
  const conversation = { type: 'conversations', target: '[^/-]+' };
  const stream = { type: 'conversations', target: '[^-/]+-[^/]+' };
  const messages = { type: 'messages' };
  const byOthers = `@.content.createdBy != '${ownId()}'`;
  const hosts = build.settings.meetingHosts.map(escapeRegExp).join('|');
  const hasJoinLink = `/https:\\/\\/(${hosts})\\/join\\/[0-9]+/i.test(@.content.body)`;
  const isCard = '/vnd.vorlund.action-card/i.test(@.content.contentType)';
  return [
    { resources: [conversation, messages], test: byOthers },
    {
      resources: [stream, { type: 'participants', target: ownId() }, { type: 'mentions', target: '' }],
      test: byOthers,
    },
    { resources: [stream, messages], test: `${hasJoinLink} && ${byOthers} && ${isCard}` },
  ];
}

/** Leaves one of each kind: prolongs what is there, makes what is missing, and ends all others. */
export async function makePushSubscriptions(service: Service): Promise<void> {
  const { notify, topicFocusedNotify } = service;
  const transport = getMobileTransport();
  if (!transport) throw new Error('This platform has no push');
  if (SETTINGS.get('clearOutPushSubscriptions')) {
    await removePushSubscriptions(service);
    SETTINGS.set('clearOutPushSubscriptions', false);
  }

  const others = new Set(await heldBy(service));
  const expiryDateTime = new Date(Date.now() + LIFETIME);
  const keep = ({ resources, test }: Kind) => {
    const subjectFilter = builderOf(topicFocusedNotify, resources).createSubjectFilter();
    const held = [...others].find((subscription) => subscription.subjectFilter === subjectFilter);
    if (held && others.delete(held))
      return notify.updateSubscription({ subscriptionId: held.subscriptionId, body: { expiryDateTime } });
    return notify.subscribe({
      topic: topicFocusedNotify.topic,
      transport,
      subjectFilter,
      publicationFilter: `$.publications[?(${test})]`,
      expiryDateTime,
      ...(build.ios && appleTexts),
    });
  };
  await allOf([...kinds().map(keep), ...[...others].map((other) => notify.unsubscribe(other))]);
}

/** Ends all of this phone's push subscriptions, also those of earlier runs. */
export async function removePushSubscriptions(service: Service): Promise<void> {
  await allOf((await heldBy(service)).map((held) => service.notify.unsubscribe(held)));
}

async function heldBy({ notify }: Service): Promise<Subscription[]> {
  const subscriptions = await notify.getDeviceSubscriptions();
  return subscriptions.filter(({ transport }) => transport === getMobileTransport());
}

/** Waits until all requests are over, and then fails if one of them has. */
async function allOf(requests: Promise<unknown>[]): Promise<void> {
  await Promise.allSettled(requests);
  await Promise.all(requests);
}
