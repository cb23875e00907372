import { en } from '../www/lang/en.ts';
import { connectFloors } from '../www/app/application/floors.ts';
import { mergePages } from '../www/app/cloud/conversations/merge.ts';
import { conversations, everything, streams } from '../www/app/cloud/conversations/tables.ts';
import { kivo } from '../www/app/core/kivo.ts';
import { Locale } from '../www/app/core/locale.ts';
import { useDatastore, type DataStore } from '../www/app/store/datastore.ts';
import '../www/libs/ferrun-sdk.bundle/host.ts';
import { timed } from './timed.page.ts';

const list = (items: object[]) => ({ total: items.length, _embedded: { items } });

function page(count: number, stream: boolean) {
  const item = (_: unknown, number: number) => {
    const members = Array.from({ length: stream ? 10 : 2 }, (_each, more) => ({
      userId: `u${number + more}`,
    }));
    const last = {
      messageId: 'm',
      body: 'Hello',
      createdBy: `u${number}`,
      createdOn: new Date().toISOString(),
    };
    const _embedded = { participants: list(members), messages: list([last]) };
    return {
      conversation: { conversationId: `${stream ? 's-' : 'c'}${number}`, stream, name: 'N', _embedded },
    };
  };
  return list(Array.from({ length: count }, item));
}

/** The time without the network and the store. */
async function run() {
  Object.assign(Locale, en);
  Object.assign(kivo, { app: { networkState: 0 } });
  connectFloors();
  useDatastore({ addWZChatData: async () => {} } as unknown as DataStore);
  const pages = [page(1000, false), page(200, true)];
  const merge = () => Promise.all(pages.map((each, place) => mergePages(place > 0, async () => each)));
  const first = await timed(merge);
  const again = await timed(merge);
  const texts = await timed(() => everything().map((each) => each.name + each.getSecondLinePrimaryContent()));
  return { first, again, texts, isRight: conversations.size === 1000 && streams.size === 200 };
}

export const stage = { run };
Object.assign(globalThis, { stage });
