import { range } from 'es-toolkit';
import { isWished, type Change } from '../dev/servers/cloud/changes.ts';
import { pick, randomRow } from '../dev/servers/company/random.ts';
import type { Bench } from '../tools/bench.ts';
import { comesTrue, faults, signIn, until, withDesk, type App, type Desk } from '../tools/stress/desk.ts';
import {
  changeSamples,
  frameSamples,
  isEnding,
  overhearFrames,
  stackSamples,
} from '../tools/stress/samples.ts';
import { spoil, spoiltText } from '../tools/stress/spoil.ts';

declare const app: App;

const next = randomRow(1);
/** The number of messages that one road carries in a round. There are ten rounds. */
const ROUND = 1000;

/** Takes each sample equally often, in random order. */
const round = <Sample>(samples: Sample[]) =>
  range(ROUND).map((place) => (place < samples.length ? samples[place]! : pick(next, samples)));

function sendFrames({ servers: { company }, ann }: Desk, samples: object[]): void {
  const { link } = [...company.sessions].find(({ person }) => person === ann)!;
  for (const sample of round(samples))
    link!.send(spoiltText(next, sample, ['source', 'service', 'command', 'EVENT__NAME']));
}

/** Sends changes under the subscriptions of the app and the chat library, as valid ones would come. */
function sendChanges({ servers: { company }, ann }: Desk, samples: Change[]): void {
  const { publisher } = company.cloud;
  const subscriptions = publisher.subscriptionsOf(ann.guid);
  const takersOf = (change: Change) => subscriptions.filter((wish) => isWished(wish, change));
  for (const change of round(samples.filter((sample) => takersOf(sample).length))) {
    const taker = pick(next, takersOf(change));
    const publication = { ...change, subscription: { subscriptionId: taker.subscriptionId } };
    publisher.deliver(taker, spoiltText(next, publication, ['topic', 'subscription']));
  }
}

function spoilEvent(sample: object): unknown {
  const event = spoil(next, sample, ['type', 'code', 'messageId']);
  return isEnding(event) && !isEnding(sample) ? spoilEvent(sample) : event;
}

async function sendStackEvents({ page }: Desk, samples: object[]): Promise<void> {
  const events = round(samples).map(spoilEvent);
  await page.evaluate(async (text) => {
    // Each event in a task of its own, as the native part sends them.
    const turns = (JSON.parse(text) as never[]).map((event) =>
      setTimeout(() => app.PSP_PLUGIN.callback(event)),
    );
    await new Promise((resolve) => setTimeout(resolve, 0, turns));
  }, JSON.stringify(events));
}

const openChatWithBob = ({ page }: Desk) => page.evaluate(`Ferrun.startChatFromBackground('bob@uc.test')`);

/** One valid message of each kind, and how to see that it has worked. */
const goodOnes = {
  async presence({ page, servers }: Desk, mark: string) {
    servers.actions.changePerson({ person: 'ann', now: { message: mark } });
    await until(page, `PRESENCE.getCachedPresence(USER.contact).notification.inlineText === '${mark}'`);
  },

  async chat({ page, servers }: Desk, mark: string) {
    servers.actions.write({ from: 'bob', to: 'ann', text: mark });
    const texts = `CHATMODEL.findConversationByParticipants(['bob@uc.test'], false).then(({ id }) => CHATMODEL.getChatMessages(id))`;
    await until(page, `${texts}.then((all) => all.some(({ message }) => message === '${mark}'))`);
  },

  async call({ page, servers: { actions } }: Desk) {
    // Some of the messages were valid enough to create a call. Those calls last until they are ended, or until the
    // server reports its calls again.
    await page.evaluate(
      'CALLS.clearCtiCalls(); Object.values(PSP.allCalls).forEach((call) => call.hangup())',
    );
    await until(page, 'PSP.isPSPReady() && !CALLS.getPspCallCount()');
    actions.call({ from: 'bob', to: 'ann' });
    try {
      await until(page, 'CALLS.getPspCallCount() === 1');
      await page.locator('.inboundcall').waitFor();
    } finally {
      actions.hangUp({ person: 'bob' });
    }
    await until(page, '!CALLS.currentCalls.length');
    await page.locator('.inboundcall').waitFor({ state: 'hidden' });
  },

  async cloud(desk: Desk, mark: string) {
    const { page, servers } = desk;
    servers.actions.switchCloud({ person: 'ann', on: true });
    await until(page, 'Ferrun.getIsEnabled() && Ferrun.isSyncDone() && kivo.app.userInputEnabled');
    await openChatWithBob(desk);
    await page.locator('ferrun-chat chat-item').first().waitFor({ state: 'attached' });
    servers.actions.converse({ from: 'bob', where: 'ann', deed: 'write', what: mark });
    await page.locator('ferrun-chat chat-item', { hasText: mark }).waitFor({ state: 'attached' });
  },
};

async function failingGoodOnes(desk: Desk, after: string): Promise<string[]> {
  const failed: string[] = [];
  for (const [name, tryIt] of Object.entries(goodOnes)) {
    // Some notices were valid enough to open dialogs.
    await desk.page.evaluate(
      `[...document.querySelectorAll('dialog[open]')].reverse().forEach((open) => open.requestClose())`,
    );
    await tryIt(desk, `Sound after ${after}`).catch((error: Error) =>
      failed.push(`${name} after ${after}: ${error.message}`),
    );
  }
  return failed;
}

type Road = 'frames' | 'publications' | 'stack events' | 'the stack’s end';

const endure = (name: string, roads: Road[]) => async (desk: Desk) => {
  const { page, uncaught } = desk;
  const heard = overhearFrames(desk);
  await signIn(desk);
  // Two of the notices ask for a restart whatever they contain. It would end the run.
  await page.evaluate('kivo.app.restart = () => {}');
  const [frames, changes, stack] = [await frameSamples(desk, heard), changeSamples(desk), stackSamples()];
  const send: Record<Road, () => unknown> = {
    frames: () => sendFrames(desk, frames),
    publications: () => sendChanges(desk, changes),
    'stack events': () => sendStackEvents(desk, stack.running),
    async 'the stack’s end'() {
      await sendStackEvents(desk, [...stack.running, ...stack.ending]);
      await page.evaluate('void PSP.shutdown(true)');
      await comesTrue(() => page.evaluate('!PSP.isBusy()'));
      await page.evaluate(
        `settings.selectedSipIndex = 0; SETTINGS.set('general.use_softphone', true); void PSP.enablePSPStack(true, true)`,
      );
    },
  };
  const failed = await failingGoodOnes(desk, 'nothing');
  for (const [place, road] of roads.entries()) {
    if (failed.length) break;
    await send[road]();
    failed.push(...(await failingGoodOnes(desk, `round ${place + 1} of ${road}`)));
  }
  if (await page.evaluate('({}).polluted')) failed.push('every object has a new member');
  const what = `${roads.length * ROUND} bad messages, ${name}`;
  return [faults(`${what}: uncaught errors`, uncaught), faults(`${what}: good ones that fail`, failed)];
};

/** Malformed frames, publications and events of the native stack, with a chat open and the softphone registered. */
const bench: Bench = async () => [
  ...(await withDesk({}, endure('browser', ['publications', 'frames', 'publications', 'frames', 'frames']))),
  ...(await withDesk(
    { platform: 'android', shell: true },
    endure('phone', ['stack events', 'frames', 'publications', 'stack events', 'the stack’s end']),
  )),
];

export default bench;
