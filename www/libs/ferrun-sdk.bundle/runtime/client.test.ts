import { expect, test } from 'vitest';
import * as library from '../../ferrun-chat/sdk/index.ts';
import * as ferrun from '../index.ts';
import type { ClientParams } from './client.ts';
import { Http } from './http.ts';
import { ServiceRequester } from './requester.ts';
import { RequiredError } from './utils.ts';

const sent: string[] = [];
const bodies: unknown[] = [];
const fetch = async (url: string, { method, body }: RequestInit) => {
  sent.push(`${method} ${url.replace('https://service/v', '')}`);
  bodies.push(body);
  return new Response('{}', { headers: { 'content-type': 'application/json' } });
};
const params: ClientParams = { url: 'https://service/v', http: new Http({ fetch }, () => 0) };

const admin = new ferrun.AdminService(params);
const chat = new ferrun.ChatService(params);
const media = new ferrun.MediaService(params);
const presence = new ferrun.PresenceService(params);
const workflow = new ferrun.WorkflowService(params);
const libraryRouter = new library.RouterService(params);
const libraryWorkflow = new library.WorkflowService(params);

test.each<[string, () => Promise<unknown>, unknown?]>([
  // Queries have the order of the operation's table, not that of the call.
  ['GET /clients?$top=10&$skip=20', () => admin.getClients({ $Skip: 20, $Top: 10 })],
  ['GET /accounts?$skip=20&$top=10', () => admin.getAccounts({ $Top: 10, $Skip: 20 })],
  [
    'GET /conversations/c1/messages?$skipToken=&$skip=0',
    () => chat.getMessages({ conversationId: 'c1', $Skip: 0, $SkipToken: null }),
  ],
  ['GET /conversations/c1/messages?$top=100', () => chat.getMessages({ conversationId: 'c1', $Top: '100' })],
  [
    'GET /users/me/conversations/c1',
    () => chat.getUserConversationById({ conversationId: 'c1', userId: 'me' }),
  ],
  [
    'POST /conversations/c1/participants/me/typing',
    () => chat.sendParticipantTyping({ conversationId: 'c1', participantId: 'me' }),
    '{}',
  ],
  ['GET /presentities?items=u1,u2', () => presence.getPresentities({ items: ['u1', 'u2'] })],
  ['GET /presentities?items=', () => presence.getPresentitiesBy({ collection: {} })],
  ['GET /presentities', () => presence.getPresentities({})],
  [
    'GET /recordings/r1?media-format=mp3&$expand=media',
    () =>
      media.getRecording({ recordingId: 'r1', mediaFormat: 'mp3', options: { query: { $expand: 'media' } } }),
  ],
  ['PUT /calls/7/records/', () => media.updateCallRecord({ callId: 7, body: '' }), '{}'],
  ['PUT /endpoints/e/pstn-routing', () => media.updatePstnRoutingNumber({ endpointId: 'e' }), undefined],
  [
    'POST /accounts/a/welcome?email=x@y',
    () => admin.sendWelcomeByAccountId({ accountId: 'a', email: 'x@y', body: { a: 1 } }),
    '{"a":1}',
  ],
  [
    'POST /partners/sso-login',
    () => admin.ssoLogin({ sessionId: 'a&b', userId: 'x y' }),
    'userId=x+y&sessionId=a%26b',
  ],
  ['PUT /activities/a?debug=true', () => workflow.updateActivityById({ activityId: 'a', debug: true }), '{}'],
  // The chat library's build has newer versions of the services.
  ['GET /skillgroups?$top=1&$count=true', () => libraryRouter.getSkillGroups({ $Count: true, $Top: 1 })],
  ['GET /tags?$top=10', () => libraryWorkflow.getAllTags({ $Top: 10 })],
])('%s', async (wire, call, body) => {
  await call();
  expect(sent.at(-1)).toBe(wire);
  expect(bodies.at(-1)).toBe(body);
});

test('forms leave out what is absent and write null as a word', async () => {
  const authentication = new ferrun.AuthenticationService(params);
  await authentication.createToken({
    grantType: 'refresh_token',
    refreshToken: 'r/1',
    scope: 'openid profile',
    token: null,
  });
  expect(bodies.at(-1)).toBe('grant_type=refresh_token&token=null&refresh_token=r%2F1&scope=openid+profile');
  await authentication.createGuestToken({});
  expect(bodies.at(-1)).toBeUndefined();
});

test('a missing or misspelt parameter fails the type-check, and the call before anything is sent', () => {
  const count = sent.length;
  const missing = (call: () => unknown) => {
    try {
      call();
    } catch (error) {
      return error instanceof RequiredError && error.message;
    }
    return undefined;
  };
  const message = (field: string, operation: string) =>
    `Required parameter ${field} was null or undefined when calling ${operation}.`;

  // @ts-expect-error: conversationId
  expect(missing(() => chat.getConversation({ conversationID: 'c1' }))).toBe(
    message('conversationId', 'getConversation'),
  );
  // @ts-expect-error: the conversation is asked for before the user, who stands first in the path
  expect(missing(() => chat.getUserConversationById({}))).toBe(
    message('conversationId', 'getUserConversationById'),
  );
  // @ts-expect-error: null is no id
  expect(missing(() => chat.getAttachmentBinary({ conversationId: 'c1', attachmentId: null }))).toBe(
    message('attachmentId', 'getAttachment'),
  );
  // @ts-expect-error: the library's build needs a body where the app's build doesn't
  expect(missing(() => libraryWorkflow.updateActivityById({ activityId: 'a' }))).toBe(
    message('body', 'updateActivityById'),
  );
  expect(sent).toHaveLength(count);

  const unknown = [
    // @ts-expect-error: only the chat library's build counts
    () => new ferrun.RouterService().getSkills({ $Count: true }),
    // @ts-expect-error: a field that messages don't have
    () => chat.createMessage({ conversationId: 'c1', body: { body: 'Hello', contenttype: 'text/plain' } }),
  ];
  expect(unknown).toHaveLength(2);
});

test('a proxy’s page in place of an answer is a failure, and no empty list; as a file it is one', async () => {
  const page = '\n<!DOCTYPE html><title>Back soon</title>';
  const proxied = async () => new Response(page, { headers: { 'content-type': 'text/html' } });
  const service = new ferrun.ChatService({ ...params, http: new Http({ fetch: proxied }, () => 0) });
  await expect(service.getMessages({ conversationId: 'c1' })).rejects.toMatchObject({ statusCode: 511 });
  const file = await service.getAttachmentBinary({ conversationId: 'c1', attachmentId: 'a.html' });
  expect(new TextDecoder().decode(file.bytes)).toBe(page);
});

test('a photo goes out as what it is', async () => {
  const body = Uint8Array.of(1, 2, 3);
  await admin.updateUserPhotoWithFileType({ userId: 'u', body, fileType: 'image/png' });
  expect(bodies.at(-1)).toBe(body);
});

test('the router has a version of its own, which the caller may change', () => {
  const given: ClientParams = {};
  expect(new ferrun.RouterService(given).serviceRequester.baseUrl).toMatch(/\/2018-03-03$/);
  expect(given.version).toBe('2018-03-03');
  expect(new ferrun.RouterService({ version: '2020-01-01' }).serviceRequester.baseUrl).toMatch(
    /\/2020-01-01$/,
  );
  expect(new ServiceRequester({ service: 'Router' }).baseUrl).toMatch(/\/2017-09-01$/);
});
