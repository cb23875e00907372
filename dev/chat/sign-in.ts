/*
 * Signs a person in to the chat platform and names their conversations. `signIn` trades a login
 * for a token at the company's server, gives it to the SDK, and returns the user's id with two
 * services. `titlesOf` takes exactly that result.
 */
import { itemsOf, type Conversation } from '../../www/libs/ferrun-chat/records/message.ts';
import type { Ferrun } from '../../www/libs/ferrun-sdk.bundle/host.ts';
import type { MqttClient as Client } from '../../www/libs/mqtt/mqtt-client.ts';

declare const ferrun: Ferrun;
declare const MqttClient: typeof Client;

/** Does what the app does before it shows a chat: gets the person's token, and opens the notification channel. */
export async function signIn(login: string) {
  const headers = { authorization: `Basic ${btoa(`${login}:pw1`)}` };
  const answer = await fetch('/kvt/rest/api/v1/me/ferrun/token', { headers });
  if (!answer.ok) throw new Error(`The company’s server gives ${login} no token`);
  const { accessToken, refreshToken, tokenType } = await answer.json();
  const { authentication } = ferrun.Config;
  // Comes before the notification channel and `whoAmI`, which rely on the session that it sets.
  await authentication.setToken({
    access_token: accessToken,
    refresh_token: refreshToken,
    token_type: tokenType,
  });
  // The time in the device's id keeps two pages with the same login apart.
  ferrun.createNotify({
    websocket: {
      deviceId: `chat-page/${login}/${Date.now()}`,
      mqttClientFactory: (url, id) => new MqttClient(url, id),
      autoReconnect: true,
    },
  });
  const { principalId } = await authentication.whoAmI();
  return { userId: principalId, chat: new ferrun.ChatService(), admin: new ferrun.AdminService() };
}

/** The person's conversations, by id. */
export async function titlesOf({
  userId,
  chat,
  admin,
}: Awaited<ReturnType<typeof signIn>>): Promise<Map<string, string>> {
  const own = itemsOf(await chat.getConversations({ $Top: 100 }));
  // Empty for a stream, so only the members of direct conversations are looked up.
  const othersIn = ({ stream, _embedded }: Conversation) =>
    (stream ? [] : itemsOf(_embedded?.participants))
      .map((member) => member.userId)
      .filter((id) => id !== userId);
  // One request serves all conversations.
  const users = itemsOf(await admin.getUsers({ items: own.flatMap(othersIn).join(','), itemKeys: 'userId' }));
  const nameOf = (id: string) => users.find((user) => user.userId === id)?.name ?? id;
  // A conversation without a name is called after its other members, such as "Bob, Carl". A member
  // who wasn't found appears as an id.
  return new Map(
    own.map((each) => [each.conversationId, each.name ?? othersIn(each).map(nameOf).join(', ')]),
  );
}
