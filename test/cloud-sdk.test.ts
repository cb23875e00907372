import { readFile, writeFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startCloud } from '../dev/servers/cloud/cloud.ts';
import { grantFor, type Person } from '../dev/servers/cloud/people.ts';
import { servePage } from '../dev/page-server.ts';
import { buildScript } from '../tools/build.ts';
import type { Ferrun } from '../www/libs/ferrun-sdk.bundle/host.ts';
import { buildSettings } from '../www/start/settings.ts';
import { useBrowser } from './browser.ts';
import type { Library } from './cloud-sdk-library.ts';

const person = (firstName: string, lastName: string): Person => ({
  userId: crypto.randomUUID(),
  accountId: 'acc1',
  loginId: firstName.toLowerCase(),
  password: `pw-${firstName}`,
  email: `${firstName.toLowerCase()}@uc.test`,
  firstName,
  lastName,
});
const [ann, bob] = [person('Ann', 'Reed'), person('Bob', 'Hale')];

const cloud = await startCloud({ people: [ann, bob], domain: buildSettings.apiDomain });
const { arrivals, rooms, tokens, troubles } = cloud.platform;
const browser = useBrowser(cloud.browserArgs);
let server: Awaited<ReturnType<typeof servePage>>;

/** Globals of the page's scripts. */
interface Scripts {
  ferrun: Ferrun;
  library: Library;
}

beforeAll(async () => {
  server = await servePage();
  await buildScript({ entry: 'test/cloud-sdk-library.ts', file: 'cloud-sdk-library.js' }, 'dist/dev');
  // The app's page with its policy and its SDK. In place of the app's own script, it has the library's build.
  const page = await readFile('dist/www/index.html', 'utf8');
  await writeFile(
    'dist/dev/cloud-sdk.html',
    page.replace(/src="app\.js[^"]*"/, 'src="cloud-sdk-library.js"'),
  );
});
afterAll(() => Promise.all([server.close(), cloud.close()]));

async function signedIn(page?: Page): Promise<Page> {
  const opened = page ?? (await browser.newPage());
  await opened.goto(`${server.url}cloud-sdk.html`);
  await opened.evaluate(async () => {
    const { ferrun } = globalThis as unknown as Scripts;
    ferrun.Config.appInfo = new ferrun.AppInfo({ correlationIdPrefix: 'dravix_web', enableAppHeader: true });
    if (await ferrun.Config.authentication.hasToken()) return;
    await ferrun.Config.authentication.login({ user: { username: 'ann', password: 'pw-Ann' } });
  });
  return opened;
}

test('a colleague is found, a long conversation read and a file brought back whole', async () => {
  const page = await signedIn();
  const { room } = rooms.chatOf([bob.userId], grantFor(ann));
  for (let count = 0; count < 2500; count++) {
    rooms.post(room, grantFor(bob), { body: count % 5 ? `Message ${count}` : `R&D ${count}` });
  }

  const seen = await page.evaluate(async () => {
    const { ferrun } = globalThis as unknown as Scripts;
    const { Utils } = ferrun;
    const chat = new ferrun.ChatService();
    const users = await new ferrun.AdminService().getUsers({ $Search: 'hale', $SearchKeys: 'name,email' });
    const [colleague] = Utils.getItemsFromCollection(users);
    const { conversationId } = await chat.createConversation({ body: { participants: [colleague!.userId] } });

    const read = async ($Search?: string) => {
      const messages = [];
      let next: ReturnType<typeof Utils.getOdataNext> = { $Top: 100, $Search };
      while (next) {
        const answer = await chat.getMessages({ conversationId, ...next });
        messages.push(...Utils.getItemsFromCollection(answer));
        next = Utils.getOdataNext(answer);
      }
      return messages.map(({ body }) => body);
    };

    /** Uploads a file, and gives whether the same bytes come back. */
    const isKept = async (attachmentId: string, type: string, body: Uint8Array<ArrayBuffer>) => {
      const options = { headers: { 'content-type': type } };
      await chat.updateAttachmentBinary({ conversationId, attachmentId, body, options });
      const file = await chat.getAttachmentBinary({ conversationId, attachmentId });
      const back = new Uint8Array(
        await new Response(file.bytes ?? (file.stream as ReadableStream)).arrayBuffer(),
      );
      return file.type === type && back.length === body.length && back.every((byte, at) => byte === body[at]);
    };
    const large = new Uint8Array(9 * 1024 * 1024);
    for (let at = 0; at < large.length; at += 65536) crypto.getRandomValues(large.subarray(at, at + 65536));

    return {
      colleague: colleague!.displayName,
      all: await read(),
      found: await read('R&D'),
      isLargeKept: await isKept('film', 'video/mp4', large),
      isLatinKept: await isKept('list', 'text/csv', Uint8Array.of(0x4d, 0xfc, 0x3b, 0x31)),
      isNumberKept: await isKept(
        'data',
        'application/json',
        new TextEncoder().encode('{"id":12345678901234567890}'),
      ),
    };
  });

  expect(seen.colleague).toBe('Bob Hale');
  expect(seen.all).toEqual(room.messages.toReversed().map(({ body }) => body));
  expect(seen.found).toHaveLength(500);
  expect(seen).toMatchObject({ isLargeKept: true, isLatinKept: true, isNumberKept: true });
});

test('access tokens revoked under running calls cost one refresh, and every call is answered', async () => {
  const page = await signedIn();
  rooms.chatOf([bob.userId], grantFor(ann));
  tokens.exchanged = [];
  const endTrouble = troubles.make({ at: 'chat', hold: true });
  const before = arrivals.all.length;
  const calls = page.evaluate(async () => {
    const chat = new (globalThis as unknown as Scripts).ferrun.ChatService();
    const ask = (_: unknown, at: number) => chat.getUserConversations({ userId: 'me', $Top: at + 1 });
    return Promise.all(Array.from({ length: 20 }, ask));
  });
  await expect
    .poll(() => arrivals.all.slice(before).some(({ name }) => name.startsWith('chat GET')))
    .toBe(true);
  tokens.revokeAccess();
  endTrouble();
  expect((await calls).map(({ count }) => count)).toEqual(Array(20).fill(1));
  expect(tokens.exchanged).toHaveLength(1);
});

test('two windows of one profile renew their token in turn, and a restart finds it', async () => {
  const first = await signedIn();
  const second = await signedIn(await first.context().newPage());
  tokens.exchanged = [];
  const whoAmI = () => (globalThis as unknown as Scripts).ferrun.Config.authentication.whoAmI();
  for (let night = 0; night < 5; night++) {
    tokens.revokeAccess();
    const claims = await Promise.all([first.evaluate(whoAmI), second.evaluate(whoAmI)]);
    expect(claims.map(({ principalId }) => principalId)).toEqual([ann.userId, ann.userId]);
  }
  expect(new Set(tokens.exchanged).size).toBe(tokens.exchanged.length);

  await signedIn(first);
  expect(await first.evaluate(whoAmI)).toMatchObject({ principalId: ann.userId });
  const atRest = await first.evaluate(async () => {
    const token = await (globalThis as unknown as Scripts).ferrun.Config.authentication.getToken();
    return { secrets: [token!.access_token, token!.refresh_token], stored: JSON.stringify(localStorage) };
  });
  for (const secret of atRest.secrets) expect(atRest.stored).not.toContain(secret);
});

test("the chat library's build works over its host's token", async () => {
  const page = await signedIn();
  const { room } = rooms.chatOf([bob.userId], grantFor(ann));
  rooms.post(room, grantFor(bob), { body: 'Hello' });
  cloud.platform.recordings.set('rec1', { type: 'audio/wav', bytes: Buffer.from('RIFF') });
  tokens.revokeAccess();
  tokens.exchanged = [];

  const answers = await page.evaluate(async () => {
    const { ferrun, library } = globalThis as unknown as Scripts;
    const host = ferrun.Config;
    library.Config.cloud = host.cloud;
    library.Config.httpService = host.httpService;
    library.Config.authentication = host.authentication;
    library.Config.appInfo = host.appInfo;
    const params = { http: host.httpService, cloud: host.cloud };

    const conversations = await new library.ChatService(params).getUserConversations({
      userId: 'me',
      $Expand: 'conversation',
    });
    const [first] = library.Utils.getItemsFromCollection(conversations);
    const media = new library.MediaService(params);
    const query = { $expand: 'media' };
    const recording = await media.serviceRequester.request({
      method: 'GET',
      path: '/recordings/rec1',
      query,
    });
    const { url } = (recording.body as { _embedded: { media: { url: string } } })._embedded.media;
    return {
      lastMessage: first!.conversation!._embedded!.messages!._embedded!.items![0]!.body,
      voicemail: await (await fetch(url)).text(),
    };
  });
  expect(answers).toEqual({ lastMessage: 'Hello', voicemail: 'RIFF' });
  expect(tokens.exchanged).toHaveLength(1);
});
