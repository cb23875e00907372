import { listIn, signIn } from '../www/libs/ferrun-chat/message-item/list.fixture.ts';
import { messageOf } from '../www/libs/ferrun-chat/message-item/messages.fixture.ts';
import { barsOf, filterData } from '../www/libs/ferrun-chat/cards/media/waveform.ts';

signIn();
const container = document.documentElement.appendChild(document.createElement('div'));
container.style.cssText = 'height: 100vh; overflow: auto';
const { show, view } = listIn(container);
const settings = { config: { enableTwemoji: true } };

const texts = (count: number) =>
  Array.from({ length: count }, (_, at) =>
    messageOf('text/plain', `@here line ${at} is at https://wiki.example/${at} 🎉`, {
      messageId: `m${at}`,
      createdBy: at % 6 < 3 ? 'ann' : 'bob',
    }),
  );

/** The time for the work and the layout that it causes. */
async function time(work: () => unknown): Promise<number> {
  await new Promise((resolve) => setTimeout(resolve, 100));
  const started = performance.now();
  await work();
  void container.scrollHeight;
  return performance.now() - started;
}

export const stage = {
  async page() {
    show(texts(40), settings);
    return time(() => show(texts(40), settings));
  },
  longBody: (body: string) => time(() => show([messageOf('text/plain', body)], settings)),
  async among2000() {
    const item = show(texts(2000), settings)[0]!;
    const drawn = (change: () => unknown) =>
      time(() => (change(), item.detectChanges(), item.updateComplete));
    view.participants = Array.from({ length: 500 }, (_, at) => ({
      userId: `u${at}`,
      lastReadMessageDate: '2027-01-01',
    }));
    await drawn(() => {});
    return {
      'a reaction': await drawn(() =>
        view.reactions.add('m0', { reaction: '👍', createdBy: 'bob', reactionId: 'r' }),
      ),
      'an edit': await drawn(() => (item.item.body = 'Other words')),
      'pointing at one': await drawn(() => item.options.open()),
    };
  },
  waveform() {
    const fiveMinutes = new Float32Array(8000 * 300).map((_, at) => Math.sin(at));
    return time(() => barsOf(filterData(fiveMinutes, 480), 200));
  },
};

Object.assign(globalThis, { stage });
