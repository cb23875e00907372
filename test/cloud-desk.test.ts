import { range } from 'es-toolkit';
import { expect, test } from 'vitest';
import { customer, deskName, openTicket } from '../dev/servers/company/help-desk/index.ts';
import { useBrowser } from './browser.ts';
import { chatLibrary, raised } from './chat-library.ts';
import { useCompany } from './company.ts';

const company = useCompany({ helpDesk: true });
const browser = useBrowser(company.browserArgs);
const { cloud, grant, chatOf, stream } = chatLibrary(company, browser);

async function openDesk() {
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
  await page.goto(`${company.address}desk.html`);
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const go = (name: string) => page.locator('nav').getByRole('button', { name, exact: true }).click();
  await page.locator('chat-suggestion-item').first().waitFor();
  return { page, button, go };
}

test('an agent sends and rates suggestions, and sees those of one customer at a time', async () => {
  const { rooms, assist, tokens } = cloud();
  const { troubles } = company.servers;
  const farid = grant('farid');
  const desk = rooms.of(customer.userId).find(({ record }) => record.name === deskName)!;
  const tickets = range(12).map((number) => openTicket(cloud(), `Ticket ${number}`, farid, 0));
  for (const { parent } of tickets) rooms.post(parent, customer, { body: `About ${parent.record.name}` });
  rooms.post(tickets[0]!.suggestions, farid, { body: 'no JSON' });

  const { page, button, go } = await openDesk();
  const list = page.locator('ferrun-chat-suggestion');
  const cards = list.locator('chat-suggestion-item');
  const texts = () => cards.locator('article > .suggestion-text').allTextContents();
  await page.locator('chat-item').first().waitFor();

  const question = rooms.post(desk, customer, { body: 'I forgot my <i>password' });
  // Repeated until the page has subscribed. The message must appear only once.
  const assisting = rooms.find(desk.tags.get('suggestionsConversationId')!.value!);
  const suggestion = assisting.messages.at(-1)!;
  const hasNews = () => {
    rooms.tell(assisting, 'POST', `/messages/${suggestion.messageId}`, suggestion);
    return button('1 new').isVisible();
  };
  await expect.poll(hasNews).toBe(true);
  await button('1 new').click();
  const card = cards.filter({ hasText: 'I forgot my <i>password' });
  await card.getByRole('button', { name: 'Articles' }).click();
  await button('Last').click();
  await card.getByText('5 of 5').waitFor();
  await button('First').click();
  await card.getByText('1 of 5').waitFor();

  troubles.make({ at: 'chat POST /conversations/:/messages', answer: { status: 403 }, times: 1 });
  await button('Send snippet').first().click();
  await list.getByText('The answer wasn’t sent.').waitFor();
  await button('Send snippet').first().click();
  await expect
    .poll(() => desk.messages.at(-1))
    .toMatchObject({ contentType: 'text/html', body: assist.articles[0]!.snippets[0] });
  const opening = page.context().waitForEvent('page');
  await button('Open article').click();
  await (await opening).getByRole('heading', { name: 'Reset a forgotten password' }).waitFor();
  await page.bringToFront();

  await button('Rate this answer').click();
  tokens.revokeAccess();
  await button('Partly').click();
  await expect
    .poll(() => assist.feedback)
    .toEqual([
      { userId: farid.userId, about: 'Reset a forgotten password', correctnessLevel: 'PARTIALLY_CORRECT' },
    ]);
  await card.getByRole('button', { name: 'Go to message' }).click();
  await raised(page, `goToChatMessage "${question.messageId}"`).waitFor();
  await card.evaluate((item: HTMLElementTagNameMap['chat-suggestion-item']) => item.archiveSuggestion());
  await card.waitFor({ state: 'detached' });

  // A message that is two pages back.
  const { messageId } = desk.messages[9]!;
  await list.evaluate(
    (element, findMessageInput) => void Object.assign(element, { findMessageInput }),
    messageId,
  );
  const distanceFromTop = async () => (await page.locator(`[id="${messageId}-active"]`).boundingBox())!.y;
  await expect.poll(async () => Math.abs(await distanceFromTop()), { timeout: 20_000 }).toBeLessThan(100);

  const release = troubles.make({ at: 'chat GET /conversations/:/tags/:', hold: true });
  await go('Ticket 0');
  await expect.poll(texts).toEqual([]);
  for (const at of ['tags', 'participants'])
    troubles.make({ at: `chat GET /conversations/:/${at}/:`, answer: { status: 503, body: '{}' }, times: 1 });
  release();
  for (const { parent } of tickets) {
    await go(parent.record.name!);
    await expect.poll(texts).toEqual([`About ${parent.record.name}`]);
  }
  delete tickets[0]!.parent.tags.get('suggestionsConversationId')!.value;
  await go('Ticket 0');
  await list.getByText('The suggestions couldn’t be loaded.').waitFor();
  expect(await list.locator('.suggestion-card').count()).toBe(0);
});

test('a host’s panel has images, a tab of its own, deleting and notification settings', async () => {
  chatOf('bob', 'farid');
  const { page, button, go } = await openDesk();
  const panel = page.locator('ferrun-chat-info');
  const files = () => panel.locator('.info-file b').allTextContents();

  await go('Documents');
  await button('Images').click();
  await expect
    .poll(async () => (await files()).slice(0, 5))
    .toEqual([130, 117, 104, 91, 78].map((number) => `Badge photo ${number}.jpg`));
  await button('Files').click();
  await panel.getByText('Offer 125.pdf').hover();
  await panel.getByRole('button', { name: 'More' }).click();
  await button('Delete message').click();
  // The answer gets lost, and a repetition finds no file. Its message is deleted all the same.
  company.servers.troubles.make({
    at: 'chat DELETE /conversations/:/attachments/:',
    after: true,
    answer: { status: 504 },
    times: 1,
  });
  await button('Delete file').click();
  await expect.poll(files).not.toContain('Offer 125.pdf');
  const shared = () => stream('Documents').messages.map(({ fallbackText }) => fallbackText);
  await expect.poll(shared).not.toContain('Offer 125.pdf');
  await button('Notes').click();
  await panel.getByRole('textbox', { name: 'Notes' }).fill('Call back');
  await button('Notifications').click();
  await raised(page, 'Notes changed').waitFor();
  await button('Turn on').click();
  await panel.getByText('You can follow 1 more stream.').waitFor();

  await go('Bob Hale');
  await button('Mute').press('ArrowDown');
  await page.keyboard.press('Enter');
  await panel.getByText('Muted until').waitFor();
  await page.getByText('Make one').click();
  await button('Reload').click();
  await button('Unmute').click();
  await panel.getByText('Notifications are on').waitFor();

  await go('+15555550142');
  await panel.getByRole('heading', { name: '+15555550142' }).waitFor();
  await page.locator('chat-item').getByText('+15555550142').waitFor();
  expect(await button('Files').count()).toBe(0);

  await page.context().setOffline(true);
  await expect.poll(() => page.evaluate(() => navigator.onLine)).toBe(false);
  await go('Documents');
  await panel.getByText('You’re offline.').waitFor();
});
