import { countBy, isEqual } from 'es-toolkit';
import type { Room } from '../../dev/servers/cloud/rooms.ts';
import { accountOf } from '../../dev/servers/company/account.ts';
import { presenceRecord } from '../../dev/servers/company/presence.ts';
import { shownLines } from '../../test/chat-library.ts';
import type { App, Desk } from './desk.ts';

declare const app: App;

/**
 * The texts written during a run. The company's server stores none, so the ones that it has accepted are recorded
 * here.
 */
export interface Written {
  toAnn: string[];
  byAnn: string[];
  byAnnOnCloud: string[];
}

/** The differences between two lists: each text must be in both equally often. */
function unequal(what: string, inApp: string[], atServer: string[]): string[] {
  const [here, there] = [countBy(inApp, String), countBy(atServer, String)];
  return [...new Set([...inApp, ...atServer])]
    .filter((each) => here[each] !== there[each])
    .map((each) => `${what} "${each}": ${here[each] ?? 0} in the app, ${there[each] ?? 0} at the server`);
}

async function serverChat({ page, servers }: Desk, { toAnn, byAnn }: Written): Promise<string[]> {
  const stored = await page.evaluate(async () => {
    const ids = Object.keys(await app.CHATMODEL.getConversationsSummary());
    const all = await Promise.all(ids.map((id) => app.CHATMODEL.getChatMessages(Number(id))));
    return all
      .flat()
      .filter(({ _messageType: type }) => type === 'chatMessage')
      .map(({ message, _deliveryStatus: status }) => ({ text: String(message), status }));
  });
  const texts = stored.map(({ text }) => text);
  const arrived = servers.arrivals
    .of('chat chatMessage')
    .map(({ body }) => JSON.parse(body).message.message as string);
  // A text that didn't arrive may be missing, as long as it is shown as failed.
  const own = stored.filter(
    ({ text, status }) => byAnn.includes(text) && (status !== 'FAILED' || arrived.includes(text)),
  );
  return [
    ...unequal('the text', texts, [...toAnn, ...byAnn]),
    ...unequal(
      'Ann’s text',
      own.map(({ text }) => text),
      arrived,
    ),
  ];
}

function isUnread({ messages, members }: Room, userId: string): boolean {
  const last = messages.at(-1);
  return !!last && last.createdBy !== userId && members.get(userId)!.lastReadMessageDate < last.createdOn;
}

async function cloudLists({ page, servers, ann }: Desk): Promise<string[]> {
  const listed = await page.evaluate(async () =>
    Object.values({ ...(await app.Ferrun.getConversations()), ...(await app.Ferrun.getStreams()) }).map(
      (each) => `${each.id}, last ${each.getLastMessage()?.getMessageId()}, unread ${each.getUnread()}`,
    ),
  );
  const rooms = servers.company.cloud.rooms.of(ann.guid);
  const kept = rooms.map(
    (room) =>
      `${room.record.conversationId}, last ${room.messages.at(-1)?.messageId}, unread ${isUnread(room, ann.guid)}`,
  );
  return unequal('the conversation', listed, kept);
}

/** Opens the conversation with Bob, which was open for most of the time. */
async function openConversation({ page, servers, ann }: Desk, { byAnnOnCloud }: Written): Promise<string[]> {
  if (!(await page.locator('ferrun-chat').isVisible())) {
    await page.evaluate(`Ferrun.startChatFromBackground('bob@uc.test')`);
    return ['the conversation is not open'];
  }
  const { cloud, names } = servers.company;
  const isBobs = ({ record, members }: Room) =>
    !record.stream && members.size === 2 && members.has(names.get('bob')!.guid);
  const kept = cloud.rooms
    .of(ann.guid)
    .find(isBobs)!
    .messages.map(({ body }) => body);
  const lines = await shownLines(page);
  const failed = lines.flatMap((line) => /^(.*) \(failed\)$/.exec(line)?.[1] ?? []);
  const shown = lines.filter((line) => !line.endsWith('(failed)'));
  const newest = kept.slice(-Math.max(shown.length, 10));
  return [
    ...unequal('the message', shown, newest),
    ...(isEqual(shown, newest) ? [] : ['the messages are not in the server’s order']),
    ...unequal(
      'Ann’s message',
      byAnnOnCloud.filter((text) => !failed.includes(text)),
      kept.filter((text) => byAnnOnCloud.includes(text)),
    ),
  ];
}

async function calls({ page, servers, ann }: Desk): Promise<string[]> {
  // The page requests these two lists when it opens. Missed calls must have come by themselves.
  await page.evaluate(`Promise.all(['INCOMING', 'OUTGOING'].map((type) => CALL_LOGS.fetchCallLogs(type)))`);
  const { history, running, isReady } = await page.evaluate(() => ({
    history: app.CALL_LOGS.getAllCallLogs().map(({ type, sessionUuid }) => `${type} ${sessionUuid}`),
    running: app.CALLS.currentCalls.length,
    isReady: app.PSP.isPSPReady(),
  }));
  const kept = accountOf(servers.company, ann).calls.map(({ type, sessionUuid }) => `${type} ${sessionUuid}`);
  return [
    ...unequal('the call', history, kept),
    ...(running ? [`${running} calls never end`] : []),
    ...(isReady ? [] : ['the softphone is not registered']),
  ];
}

async function presence({ page, servers: { company }, ann }: Desk): Promise<string[]> {
  const session = [...company.sessions].find(({ person }) => person === ann);
  if (!session?.link || session.watching.size < 2) return ['nobody’s presence is watched'];
  const logins = [...session.watching.keys()].filter((login) => company.names.has(login));
  // The server tells a phone's state in capitals.
  const said = (login: string, { telephonyState, imState, statusName, inlineText }: any = {}) =>
    [login, telephonyState?.toLowerCase(), imState, statusName, inlineText].join();
  const known = await page.evaluate(
    (all) => all.map((login) => app.PRESENCE.getCachedPresence(login)?.notification),
    logins,
  );
  return unequal(
    'the presence',
    logins.map((login, place) => said(login, known[place])),
    logins.map((login) => said(login, presenceRecord(company, company.names.get(login)!, ann))),
  );
}

/** The counts as the menu should show them. Only the device knows what is unread in the company's own chat. */
async function badges({ page, servers: { company }, ann }: Desk): Promise<string[]> {
  const { calls: history, voicemail } = accountOf(company, ann);
  const others = await page.evaluate(
    async () =>
      app.CHATMODEL.getUnreadChatCount() +
      app.DAVAVA.getUnreadChannelCount() +
      (await app.MEET_MODEL.getMeets()).filter(
        ({ meetId }: any) => app.MEET_MODEL.getMeetStatus(meetId) !== 'Expired',
      ).length,
  );
  const due = {
    // All of them, as Ann has never looked at her calls on this device.
    Phone:
      history.filter(({ type }) => type === 'MISSED').length + voicemail.filter(({ read }) => !read).length,
    Messages: company.cloud.rooms.of(ann.guid).filter((room) => isUnread(room, ann.guid)).length + others,
  };
  const badge = async (name: string) =>
    `${name} ${Number(await page.getByRole('menuitem', { name }).locator('.nav-badge').textContent())}`;
  return unequal(
    'the badge',
    await Promise.all(Object.keys(due).map(badge)),
    Object.entries(due).map((each) => each.join(' ')),
  );
}

/** The differences between the app and the servers in lists, badges, marks and histories. */
export async function differences(desk: Desk, written: Written): Promise<string[]> {
  const checks = [badges, calls, presence, cloudLists, serverChat, openConversation];
  return (await Promise.all(checks.map((check) => check(desk, written)))).flat();
}
