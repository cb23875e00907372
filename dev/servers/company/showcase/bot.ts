// A bot that posts cards, with two webhooks: one at the workflow service, one outside the platform.
import { once } from 'es-toolkit';
import type { Platform } from '../../cloud/cloud.ts';
import type { Message } from '../../cloud/rooms.ts';
import { badRequest, jsonOf, notFound, Refusal, type Call } from '../../cloud/wire.ts';
import type { Server } from '../../front/front.ts';
import { json } from '../../front/messages.ts';
import { accountId } from '../cloud.ts';
import { lunchPhoto } from './files.ts';
import { post, store, typeOf, type Stage } from './samples.ts';

const bot = { userId: 'b0700000-0000-4000-8000-000000000001', accountId, role: 'USER' } as const;
const adaptiveCard = 'application/vnd.microsoft.card.adaptive';
/**
 * The photo is made for the first lunch card and reused for later ones.
 */
const photo = once(lunchPhoto);

/** Accepts everything that is posted. The front answers preflights and records the headers. */
export const outsideWebhook: Server = {
  name: 'bot',
  resolve: ({ path }) => (path === '/bot/rating' ? { name: 'bot rating', run: () => json({}) } : undefined),
};

/**
 * Makes the bot a contact and registers its two webhooks. The handlers run only when a card's
 * button calls them, and take the room from that call.
 */
export function hireBot(cloud: Platform): void {
  cloud.contacts.push({ contactId: bot.userId, name: 'Office Bot', email: 'bot@dravix.example' });

  cloud.webhooks.set('lunch', (call) => {
    post(
      stageOf(call),
      'Text/Plain; charset=utf-8',
      `Noted, @${call.caller.userId}: one ${jsonOf(call).dish}.`,
    );
  });
  cloud.webhooks.set('holiday', (call) => {
    const { room } = stageOf(call);
    const { request, answer } = jsonOf(call);
    // The card is recognised by the request id within its body. The check for an empty id matters,
    // because every text includes the empty string.
    const card = room.messages.find(({ body }) => request && body.includes(request));
    if (!card) throw notFound('Request');
    const { firstName } = cloud.people.find(({ userId }) => userId === call.caller.userId)!;
    const verdict = { type: 'TextBlock', text: `${answer} by ${firstName}`, weight: 'Bolder' };
    // The new body has the verdict but neither buttons nor request id, so once it is in place a
    // second answer finds no card.
    cloud.rooms.edit(room, card, bot, { body: JSON.stringify(holiday([verdict], [])) });
  });

  // Finds the room that a webhook call is about. A header such as "Bearer abc" contains a space
  // and is refused with 401. The room is entered as the caller, but what is posted there comes
  // from the bot.
  function stageOf(call: Call): Stage {
    if (call.headers.authorization?.includes(' '))
      throw new Refusal(401, 'InvalidToken', 'The token stands alone');
    const { conversationId } = jsonOf(call);
    if (typeof conversationId !== 'string') throw badRequest('conversationId');
    return { cloud, room: cloud.rooms.enter(conversationId, call.caller), from: bot };
  }
}

/**
 * The addresses that a card can call. The name given to platform must be a key in cloud.webhooks,
 * such as "lunch".
 */
interface Hooks {
  platform(name: string): string;
  outside: string;
}

/**
 * Posts a card with addresses of the platform. Over plain http each person has another host, so the addresses are
 * replaced for whoever fetches the card.
 */
function postCard(stage: Stage, contentType: string, card: (hooks: Hooks) => object): Message {
  // Runs again at each read of the body, so it must have no side effects and give the same card
  // apart from the addresses.
  const write = () => {
    const workflow = stage.cloud.askedAddressOf('workflow');
    const outside = new URL('/bot/rating', workflow.startsWith('https:') ? 'https://bot.test' : workflow)
      .href;
    return JSON.stringify(card({ platform: (name) => `${workflow}/2017-09-01/webhooks/${name}`, outside }));
  };
  let edited: string | undefined;
  // Replaces the body on the very object that post returns, not on a copy. Reading it writes the
  // card afresh until somebody assigns a text; from then on that text is fixed for everybody.
  return Object.defineProperty(post({ ...stage, from: bot }, contentType, write()), 'body', {
    get: () => edited ?? write(),
    set(body: string) {
      edited = body;
    },
  });
}

export function lunchCard(stage: Stage): Message {
  const { conversationId } = stage.room.record;
  // Stored once, outside the function that writes the card. Inside it, every read of the body
  // would store another copy.
  const picture = store({ ...stage, from: bot }, 'Lunch.jpg', photo());
  return postCard(stage, typeOf('action-card'), (hooks) => ({
    headerImageUrl: `file://attachments/${picture}`,
    title: 'Lunch today',
    subTitle: 'Orders close at 11:30',
    body: 'Pumpkin curry with rice, from the kitchen next door.',
    buttons: [
      { action: 'post-message', title: 'Count me in', payload: 'I am in for lunch' },
      { action: 'reply', title: 'Not today' },
      { action: 'share-location', title: 'Bring it to me' },
      { action: 'phone', title: 'Call the kitchen', targetUrl: '+49 30 5550 142' },
      { action: 'open-link', title: 'The week’s menu', targetUrl: 'https://kitchen.example/menu' },
      {
        action: 'http-post',
        title: 'Order the curry',
        targetUrl: hooks.platform('lunch'),
        payload: { conversationId, dish: 'pumpkin curry' },
        behavior: { success: { action: 'post-reaction', payload: '👍' } },
      },
      { action: 'http-post', title: 'Yesterday was good', targetUrl: hooks.outside, payload: { stars: 5 } },
    ],
  }));
}

/**
 * Serves both states of the card: two buttons and nothing more while the request is open, then the
 * verdict without buttons.
 */
const holiday = (more: object[], actions: object[]) => ({
  type: 'AdaptiveCard',
  version: '1.4',
  body: [
    { type: 'TextBlock', text: 'Holiday request', size: 'Medium', weight: 'Bolder' },
    {
      type: 'FactSet',
      facts: [
        { title: 'Who', value: 'Bob' },
        { title: 'When', value: '3 to 14 August' },
      ],
    },
    ...more,
  ],
  actions,
});

export function holidayCard(stage: Stage): Message {
  // The id is drawn before the card is written, so all readings of the body share it. A new one at
  // each reading would never match the id that a button sends back.
  const about = { conversationId: stage.room.record.conversationId, request: crypto.randomUUID() };
  return postCard(stage, adaptiveCard, (hooks) => {
    // The body carries all that the "holiday" webhook reads: the conversation to enter, the
    // request to find and the answer to show.
    const submit = (title: string, answer: string) => ({
      type: 'Action.Submit',
      title,
      data: { method: 'POST', url: hooks.platform('holiday'), body: { ...about, answer } },
    });
    return holiday([], [submit('Approve', 'Approved'), submit('Decline', 'Declined')]);
  });
}
