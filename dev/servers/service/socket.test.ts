/*
 * Runs a whole company server for each test and talks to it through real web sockets and HTTP
 * requests. The tests cover resuming and replacing sessions, logging in, presence, chat, desk
 * phone calls and notifications. Devices made without a key share a default one, so a second login
 * replaces the first; tests that need several clients at once give each its own key. Since frames
 * travel asynchronously, server state is polled, while client messages are awaited with take.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { startCompany, type Running } from '../start.ts';
import { ask, Device, servlet } from '../strict-client.ts';

let company: Running;
let devices: Device[];

beforeEach(async () => {
  devices = [];
  company = await startCompany({});
  company.company.presenceDelay = 0;
});
// Devices are closed before the server, and the result is returned so that vitest waits for the
// shutdown.
afterEach(() => {
  for (const device of devices) device.close();
  return company.close();
});

/**
 * Remembers the device, so that it is closed even if the test fails halfway.
 */
function device(key?: string): Device {
  const made = new Device(company.port, key);
  devices.push(made);
  return made;
}

/**
 * The id lets a test tell which notification has arrived.
 */
const push = (id: string) =>
  company.actions.push({ to: 'ann', message: { source: 'notif', command: 2006, message: { id } } });

test('a client that returns gets what it didn’t acknowledge, under the old numbers', async () => {
  const first = await device().start();
  for (const id of ['a', 'b', 'c']) push(id);
  const numbers: number[] = [];
  for (let count = 0; count < 3; count++) numbers.push((await first.take({ source: 'notif' })).wspSeq);
  // Numbering begins at 1 in a new session, and starting the device has used up 1 and 2.
  expect(numbers).toEqual([3, 4, 5]);
  // Acknowledging 4 covers everything up to it: a (3) and b (4) leave the queue, and c (5)
  // remains, hence the length of 1.
  first.send({ dest: 'proxy', wspSeq: 4, WspCommand: 'ping' });
  await expect.poll(() => [...company.company.sessions][0]!.waiting.length).toBe(1);
  first.close();
  // The server must have noticed the closed link before d is pushed, or d wouldn't test a message
  // that waits for an absent client.
  await expect.poll(() => [...company.company.sessions][0]!.link).toBeUndefined();
  push('d');

  const second = device();
  // The client names 4 as the last number it has seen. The server still holds 5 and 6, so nothing
  // is lost and the session continues as attached.
  expect(await second.attach('ann', 'pw1', 4)).toMatchObject({
    WspCommand: 'attached',
    message: { code: 'SUCCESS' },
  });
  // Both keep the numbers they had: c was sent before as 5, and d took 6 while nobody was
  // connected.
  expect(await second.take({ source: 'notif' })).toMatchObject({ message: { id: 'c' }, wspSeq: 5 });
  expect(await second.take({ source: 'notif' })).toMatchObject({ message: { id: 'd' }, wspSeq: 6 });
});

test('a client whose messages were dropped gets a new session', async () => {
  const first = await device().start();
  push('a');
  first.send({ dest: 'proxy', wspSeq: (await first.take({ source: 'notif' })).wspSeq, WspCommand: 'ping' });
  // Once a is acknowledged, the server no longer holds it and can't send it again.
  await expect.poll(() => [...company.company.sessions][0]!.waiting.length).toBe(0);

  const second = device();
  // Number 0 asks for everything from the beginning, which is gone. The session can't be resumed,
  // and as 0 isn't above zero the answer is detached rather than renewed.
  expect(await second.attach('ann', 'pw1', 0)).toMatchObject({ WspCommand: 'detached' });
  // Both devices have the same key, so the second login closes the first link.
  await expect.poll(() => first.isClosed).toBe(true);
  second.send({ dest: 'chat', service: 'registerChatService', message: {}, wspSeq: 0 });
  // A new session counts from 1 again.
  expect((await second.take({ source: 'chat' })).wspSeq).toBe(1);
});

test('the next user of a device takes the place of the one before', async () => {
  const ann = await device().start();
  // Bob logs in under the key that Ann's device uses. Her link is closed, and as she has no other,
  // she is signed out.
  await device().start('bob');
  await expect.poll(() => ann.isClosed).toBe(true);
  const { names } = company.company;
  expect([names.get('ann')!.now.signedIn, names.get('bob')!.now.signedIn]).toEqual([false, true]);
});

test('a wrong password is refused without a reason, and the link closes', async () => {
  const client = device();
  const { message } = await client.attach('ann', 'wrong');
  // The whole message is compared, so an added explanation would fail the test.
  expect(message).toEqual({ code: 'AUTHENTICATION_FAILED', message: {} });
  await expect.poll(() => client.isClosed).toBe(true);

  // Prepares a failure for one login. Its body becomes the message of the refusal, although the
  // password is right.
  company.troubles.make({
    at: 'attach',
    times: 1,
    answer: { body: '{"code":"ACCOUNT_INACTIVE","message":{}}' },
  });
  expect((await device().attach()).message.code).toBe('ACCOUNT_INACTIVE');
  // The trouble was meant for one time, so the next login goes through.
  expect((await device().attach()).message.code).toBe('SUCCESS');
});

test('clients get nothing before they log in and register', async () => {
  const stranger = device('device-2');
  // Takes the server's greeting out of the way, since the list of received messages must be empty
  // at the end.
  await stranger.take({ source: 'wsp' });
  stranger.send({ dest: 'chat', service: 'registerChatService', message: {} });
  // This one logs in but doesn't register. Its own key keeps the next login from taking over its
  // session.
  const silent = device('device-3');
  await silent.attach();
  push('a');
  company.actions.call({ from: 'bob', to: 'ann' });
  // A full login by another device takes several exchanges, which gives wrongly sent messages time
  // to arrive before the check.
  await device('device-4').start();
  // Notifications are exempt for the second client: a login is enough for them, while chat and
  // call messages need a registration.
  expect([...stranger.received, ...silent.received.filter(({ source }) => source !== 'notif')]).toEqual([]);
});

test('presence shows a colleague’s state and every change of it', async () => {
  const client = await device().start();
  // Details are requested for Ann alone, which is why Bob's state below comes without devices.
  const watch = (ids: string[], watcher = 'ann@uc.test', increment = true) =>
    client.send({
      dest: 'pres',
      service: 'setupDynamicPresence',
      message: {
        watcher,
        increment,
        addSubscriptions: {
          subscriptions: ids.map((id) => ({ id, context: '', details: id.startsWith('ann') })),
        },
        removeSubscriptions: { subscriptions: [] },
      },
      wspSeq: 0,
    });
  watch(['ann@uc.test', 'bob@uc.test', 'nobody@uc.test'], 'ann@uc.test', false);
  // Known people come back with their address in capitals, whatever the spelling in the request.
  const own = await client.take({ id: 'ANN@UC.TEST' });
  expect(own.notification.devices.deviceStatus[0]).toEqual({ number: '2001', status: 'Online, idle' });
  const bob = await client.take({ id: 'BOB@UC.TEST' });
  expect(bob.notification).toMatchObject({
    telephonyState: 'IDLE',
    imState: 'Idle',
    statusName: 'In office',
  });
  expect(bob.notification.devices).toBeUndefined();
  // An unknown address keeps its spelling and gets a message that the subscription has ended,
  // instead of a state.
  const nobody = await client.take({ id: 'nobody@uc.test' });
  expect(nobody.notification).toEqual({ message: { message: 'Subscription terminated' } });

  // One change shows in two fields: status 4 turns the telephony state to DND, and being away
  // turns the chat state to Away.
  company.actions.changePerson({ person: 'bob', now: { statusId: 4, away: true } });
  expect((await client.take({ id: 'BOB@UC.TEST' })).notification).toMatchObject({
    telephonyState: 'DND',
    imState: 'Away',
    availabilities: { availability: ['AvailableCall', 'AvailableIM'] },
  });

  // Ann and Bob already use up a limit of 2. The newcomer dev is therefore answered with a
  // message, while Bob, who is watched already, still gets his state.
  client.send({ dest: 'pres', service: 'setDynamicPresenceLimit', message: { limit: 2 }, wspSeq: 0 });
  watch(['dev@uc.test', 'bob@uc.test']);
  expect((await client.take({ id: 'dev@uc.test' })).notification.message).toBeDefined();
  expect((await client.take({ id: 'BOB@UC.TEST' })).notification.statusName).toBeDefined();
});

test('two people chat in a room, and strangers can’t write into it', async () => {
  const ann = await device('ann').start();
  const bob = await device('bob').start('bob');
  const carl = await device('dev').start('dev');
  const say = (client: Device, service: string, message: object) =>
    client.send({ dest: 'chat', service, message, wspSeq: 0 });

  say(ann, 'createChatRoom', { corrId: 17, to: 'bob@uc.test' });
  const { roomId, ...room } = (await ann.take({ service: 'chatRoomCreated' })).message;
  // The number 17 comes back as text, and groupChat is text as well. Only the creator's copy has a
  // corrId; Bob's below has none.
  expect(room).toEqual({ corrId: '17', groupChat: 'false', to: 'BOB@UC.TEST' });
  expect((await bob.take({ service: 'chatRoomCreated' })).message).toEqual({
    roomId,
    groupChat: 'false',
    to: 'ANN@UC.TEST',
  });

  const text = { time: 1, roomId, from: 'ann@uc.test', message: 'Hi', messageId: '1' };
  say(ann, 'chatMessage', text);
  // The sender gets the message back too, unchanged.
  expect((await ann.take({ service: 'chatMessage' })).message).toEqual(text);
  const { message, wspSeq } = await bob.take({ service: 'chatMessage' });
  expect(message).toEqual(text);
  // Sending alone doesn't count as delivery: Bob's client hasn't acknowledged anything yet.
  expect(ann.received.filter(({ service }) => service === 'chatMessageStatus')).toEqual([]);
  // Any frame with a wspSeq acknowledges, so this repeated registration is enough to report the
  // message as delivered to Ann.
  bob.send({ dest: 'chat', service: 'registerChatService', message: {}, wspSeq });
  expect((await ann.take({ service: 'chatMessageStatus' })).message).toMatchObject({
    id: '1',
    state: 'DELIVERED',
  });

  // Carl isn't in the room. He is told that it has been removed, and the others get nothing.
  say(carl, 'chatMessage', { ...text, from: 'dev@uc.test' });
  expect((await carl.take({ service: 'chatRoomRemoved' })).message.roomId).toBe(roomId);
  // Four frames follow, and only the last may reach Ann. The first gives Ann as its sender, the
  // second is 651 letters long, and the third claims to come from dev.
  say(bob, 'chatMessage', { ...text, message: 'I am Ann' });
  say(bob, 'chatMessage', { ...text, from: 'bob@uc.test', message: 'x'.repeat(651) });
  say(bob, 'chatTypeIndicationMessage', { from: 'dev@uc.test', roomId, indicator: 'TYPING' });
  say(bob, 'chatTypeIndicationMessage', { from: 'bob@uc.test', roomId, indicator: 'TYPING' });
  // Frames of a link are handled in order, so once the valid one has arrived, the three before it
  // have been dealt with. Only then does the empty list below prove anything.
  expect((await ann.take({ service: 'chatTypeIndicationMessage' })).message.from).toBe('BOB@UC.TEST');
  expect(ann.received.filter(({ service }) => service === 'chatMessage')).toEqual([]);

  say(bob, 'removeMeMessage', { roomId });
  expect((await ann.take({ service: 'chatRoomRemoved' })).message).toEqual({ roomId: String(roomId) });

  // Grace is signed out, so no room comes about. The refusal carries the corrId as a number,
  // unlike the text in a successful answer.
  company.actions.changePerson({ person: 'grace', now: { signedIn: false } });
  say(ann, 'createChatRoom', { corrId: 18, to: 'grace@uc.test' });
  expect((await ann.take({ service: 'chatRoomRemoved' })).message.corrId).toBe(18);
});

/** The client's next call event. It comes twice. */
async function event(client: Device): Promise<Record<string, string>> {
  const { message } = await client.take({ service: 'baseCallNotification' });
  // Takes the second copy as well; otherwise the next call of this function would return the same
  // event again.
  expect((await client.take({ service: 'baseCallNotification' })).message).toEqual(message);
  // The event is JSON text inside the JSON message, so it has to be parsed separately.
  return JSON.parse(message.nameValueList);
}

test('a desk phone call lives from dialling to the history', async () => {
  const ann = await device('ann').start();
  const bob = await device('bob').start('bob');
  // Builds a request from the ids of an earlier event, as a client would. The person is a separate
  // argument, so that one can try to control another's call.
  const control = (as: string, last: Record<string, string>, feature: string) =>
    ask(company.port, `PUT /kvt/rest/api/v1/call/${last.SESSION_ID}`, {
      as,
      body: {
        feature,
        eventCallId: last.EVENT_CALL_ID,
        monitorId: last.MONITOR_ID,
        srcDev: last.THIS_DEVICE_NUM,
      },
    });
  const call = { dest: '2002', source: '2001', tenant: 't1' };
  // Ann may not place a call from Bob's number, 2002.
  const foreign = await ask(company.port, 'POST /kvt/rest/api/v1/call', {
    as: 'ann:pw1',
    body: { ...call, source: '2002' },
  });
  expect(foreign.status).toBe(403);
  const made = await ask(company.port, 'POST /kvt/rest/api/v1/call', { as: 'ann:pw1', body: call });
  expect([made.status, made.text]).toEqual([200, '']);

  const dialled = await event(ann);
  expect(dialled).toMatchObject({
    EVENT__NAME: 'CallOriginatedEvent',
    EVENT_CAUSE_TEXT: 'NewCallInvoked',
    DI2_OTHER_DEVICE_DN: '2002',
    ALLOWED_FEATURES: '262144',
  });
  const delivered = await event(ann);
  expect(delivered.EVENT__NAME).toBe('CallDeliveredEvent');
  // Equal times are allowed, as both events may fall into the same instant.
  expect(Number(delivered.EVENT_TIME)).toBeGreaterThanOrEqual(Number(dialled.EVENT_TIME));
  const ringing = await event(bob);
  expect(ringing).toMatchObject({ EVENT__NAME: 'CallReceivedEvent', ALLOWED_FEATURES: '262154' });
  // The part before the underscore is common to both sides of the call, so it links Ann's events
  // with Bob's.
  expect(ringing.SESSION_ID!.split('_')[0]).toBe(dialled.SESSION_ID!.split('_')[0]);

  // Bob's side of the call doesn't exist for Ann, hence 404. With the right person but a wrong
  // call id the answer is 400, and only the third request answers the call.
  expect((await control('ann:pw1', ringing, 'Answer')).status).toBe(404);
  expect((await control('bob:pw1', { ...ringing, EVENT_CALL_ID: 'e1' }, 'Answer')).status).toBe(400);
  expect((await control('bob:pw1', ringing, 'Answer')).status).toBe(200);
  expect(await event(bob)).toMatchObject({
    EVENT__NAME: 'CallEstablishedEvent',
    ALLOWED_FEATURES: '2885632',
  });
  const talking = await event(ann);
  expect(talking.EVENT__NAME).toBe('CallEstablishedEvent');

  // A call that isn't on hold can't be retrieved, which is a conflict with its state. After Hold,
  // the same request succeeds.
  expect((await control('ann:pw1', talking, 'Retrieve')).status).toBe(409);
  await control('ann:pw1', talking, 'Hold');
  expect(await event(ann)).toMatchObject({ EVENT__NAME: 'CallHeldEvent', ALLOWED_FEATURES: '4458496' });
  // Uses the ids from before the hold: they stay valid for as long as the call lives.
  await control('ann:pw1', talking, 'Retrieve');
  expect((await event(ann)).EVENT_CAUSE_TEXT).toBe('RetrieveInvoked');
  await control('bob:pw1', ringing, 'Clear');
  expect(await event(ann)).toMatchObject({ EVENT__NAME: 'CallClearedEvent', ALLOWED_FEATURES: '0' });
  // After Bob has hung up, Ann's side is gone too, so clearing it again finds nothing.
  expect((await control('ann:pw1', talking, 'Clear')).status).toBe(404);

  // The newest call is first in the history. Account c100 is Ann's and c101 is Bob's, so one call
  // appears as outgoing in one and incoming in the other.
  const account = (id: string) => company.company.accounts.get(id)!.calls[0];
  expect(account('c100')).toMatchObject({ type: 'OUTGOING', phoneNumber: '2002', firstName: 'Bob' });
  expect(account('c101')).toMatchObject({ type: 'INCOMING', phoneNumber: '2001', firstName: 'Ann' });
});

test('a call that nobody takes is missed, and one to a busy phone fails', async () => {
  const ann = await device().start();
  company.actions.call({ from: 'bob', to: 'ann' });
  company.actions.call({ from: 'dev', to: 'ann' });
  // Looks at the caller's side of each call. Bob's came first and rings; dev's fails because Ann's
  // phone is already taken.
  const callers = [...company.company.calls.values()].map(({ parties }) => parties[0]!.legs[0]!.state);
  expect(callers).toEqual(['calling', 'failed']);
  company.actions.hangUp({ person: 'bob' });
  const names = [];
  for (let count = 0; count < 2; count++) {
    names.push((await event(ann)).EVENT__NAME);
  }
  // Both events belong to Bob's call. Had dev's call reached Ann's phone, its event would have
  // come between them.
  expect(names).toEqual(['CallReceivedEvent', 'CallClearedEvent']);
  expect(company.company.accounts.get('c100')!.calls[0]).toMatchObject({ type: 'MISSED', unread: true });
});

// Each row holds a servlet method, its request and the number of the notification expected
// afterwards.
test.each([
  ['setCurrentStatusIMInlineText', { imInlineText: 'Back at 3' }, 2006],
  ['addStatusAlarm', { statusAlarm: { hour: 8, min: 0, statusId: 1 } }, 2005],
  ['addCorpContactGroup', { corpContactGroup: { id: 0, name: 'Choir', type: 'SUBSCRIBER' } }, 2007],
  ['addCorpContactGroupMember', { corpGroupId: 7, corpContactGroupMember: { id: 'c104' } }, 2008],
])('after %s the person’s other clients hear of it', async (method, req, command) => {
  const client = await device().start();
  // Errors come as apperror or servererror without a result, so this makes sure that the change
  // was accepted.
  expect((await servlet(company.port, method, req)).result).toBeDefined();
  await client.take({ source: 'notif', command });
});

test('a hidden presence is visible to those who were allowed to see it', async () => {
  const ann = await device('ann').start();
  const bob = await device('bob').start('bob');
  // Replaces the first slash only: GET /me/presence becomes GET /kvt/rest/api/v1/me/presence.
  const rest = (what: string, as: string, body?: object) =>
    ask(company.port, what.replace('/', '/kvt/rest/api/v1/'), { as, body });
  bob.send({
    dest: 'pres',
    service: 'setupDynamicPresence',
    message: {
      watcher: 'bob@uc.test',
      increment: false,
      addSubscriptions: { subscriptions: [{ id: 'ann@uc.test', context: '', details: false }] },
    },
    wspSeq: 0,
  });
  expect((await bob.take({ id: 'ANN@UC.TEST' })).notification.statusName).toBe('In office');

  const accountInfo = { presencePrivacyAccountSettings: 'enabled' };
  // Ann hides her presence while Bob is already watching. He is told at once, with an empty status
  // name.
  await servlet(company.port, 'setAccountInfo', { accountInfo });
  const hidden = (await bob.take({ id: 'ANN@UC.TEST' })).notification;
  expect(hidden).toMatchObject({ presencePrivacyValue: 'true', statusName: '' });

  await rest('POST /users/presence/whitelist/request', 'bob:pw1', ['ann@uc.test']);
  expect((await ann.take({ command: 2046 })).message.watcher).toBe('c101');
  // A single pending request comes as an object, not as a list of one. With none left, the answer
  // below is an empty list.
  const request = (await rest('GET /me/presence/pendingrequest', 'ann:pw1')).json;
  expect(request.imAddress).toBe('BOB@UC.TEST');
  await rest('POST /me/presence/whitelist/add', 'ann:pw1', ['bob@uc.test']);
  expect((await ann.take({ command: 2043 })).message).toEqual({ watchers: 'c101' });
  // Bob didn't subscribe again: being allowed is enough for his running subscription to show the
  // status.
  expect((await bob.take({ id: 'ANN@UC.TEST' })).notification.statusName).toBe('In office');
  expect((await rest('GET /me/presence/pendingrequest', 'ann:pw1')).json).toEqual([]);
  // Taking the permission back hides the status again, and Bob hears of that as well.
  await rest('DELETE /me/presence/whitelist/delete', 'ann:pw1', ['bob@uc.test']);
  expect((await bob.take({ id: 'ANN@UC.TEST' })).notification.presencePrivacyValue).toBe('true');
});
