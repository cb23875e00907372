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
  await authentication.setToken({
    access_token: accessToken,
    refresh_token: refreshToken,
    token_type: tokenType,
  });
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
