import type { Page } from 'playwright-core';
import type { Room } from '../dev/servers/cloud/rooms.ts';
import { grantFor } from '../dev/servers/company/cloud.ts';
import type { useBrowser } from './browser.ts';
import type { useCompany } from './company.ts';

/** The chat library on its bare host, with the company's cloud. */
export function chatLibrary(company: ReturnType<typeof useCompany>, browser: ReturnType<typeof useBrowser>) {
  const cloud = () => company.servers.company.cloud;
  const grant = (login: string) => grantFor(company.servers.company.names.get(login)!);
  let streams = 0;

  const addressOf = (login: string, room: Room, more: Record<string, string> = {}) =>
    `${company.address}chat.html?${new URLSearchParams({ as: login, open: room.record.conversationId, ...more })}`;

  return {
    cloud,
    grant,
    addressOf,
    stream: (name: string) =>
      cloud()
        .rooms.of(grant('bob').userId)
        .find(({ record }) => record.name === name)!,
    chatOf: (a: string, b: string) => cloud().rooms.chatOf([grant(b).userId], grant(a)).room,
    post: (room: Room, login: string, body: string) => cloud().rooms.post(room, grant(login), { body }),

    /** A new stream of Ann and Bob, in which Bob has said hello. */
    newStream(): Room {
      const room = cloud().rooms.stream(`Stream ${++streams}`, 'PRIVATE', grant('bob'));
      cloud().rooms.join(room, grant('ann').userId, grant('bob'));
      cloud().rooms.post(room, grant('bob'), { body: 'Hello' });
      return room;
    },

    /** Opens the room for a person, in a profile of their own. The page's clock runs and can be put forward. */
    async open(login: string, room: Room, config: object = {}): Promise<Page> {
      const page = await browser.newPage({ viewport: { width: 1280, height: 720 } });
      await page.clock.install();
      // At a random time after it has connected, a view asks whether it has missed a message. That request is
      // dropped, as it would disturb the test.
      await page.route(/\/messages\?(?:\$|%24)skip=0&(?:\$|%24)top=1$/, () => {});
      await page.goto(addressOf(login, room, { config: JSON.stringify(config) }));
      return page;
    },
  };
}

/**
 * Sets inputs and waits for the next frame, when the element uses them. Whatever is typed before belongs to the
 * old conversation.
 */
export const assign = (page: Page, inputs: object) =>
  page.locator('ferrun-chat').evaluate(async (element, values) => {
    Object.assign(element, values);
    await new Promise(requestAnimationFrame);
  }, inputs);

export const raised = (page: Page, output: string) =>
  page.getByRole('list', { name: 'Events' }).getByText(output).first();

export const shownIds = (page: Page) =>
  page.locator('.chat-log chat-item').evaluateAll((items) => items.map(({ id }) => id));

/** The text of each message, with the state of unsent ones. */
export const shownLines = (page: Page) =>
  page
    .locator('.chat-log chat-item')
    .evaluateAll((items) =>
      (items as HTMLElementTagNameMap['chat-item'][]).map(({ item: { body, wzCompChat_state: state } }) =>
        state && state !== 'sent' ? `${body} (${state})` : body,
      ),
    );

export async function write(page: Page, text: string): Promise<void> {
  await page.getByRole('textbox', { name: 'Type a message' }).fill(text);
  await page.keyboard.press('Enter');
}
