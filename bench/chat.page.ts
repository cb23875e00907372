/*
 * Fills the local store with 20,000 messages in 200 conversations, then times three things in
 * turn: starting the model up to its summary, showing the longest conversation, and taking in a
 * burst of 500 new messages. The store must be full before the model starts.
 */
import { frames, hear, startModel } from '../www/app/chat/chat.fixture.ts';
import { CHATMODEL } from '../www/app/chat/index.ts';
import { DATASTORE } from '../www/app/store/datastore.ts';
import { write } from '../www/app/store/idb/run.ts';
import { History } from '../www/app/views/chat/conversation/history.ts';
import { timed } from './timed.page.ts';

const CONVERSATIONS = 200;
const MESSAGES = 20_000;
/** The number of messages in the first conversation. */
const LONGEST = 5000;
const BURST = 500;

async function fillStore(): Promise<void> {
  // The messages below count on the conversations getting the ids 1 to 200 in the order in which
  // they are added.
  const peopleOf = (convId: number) => [`colleague${convId}`, 'me'];
  for (let id = 1; id <= CONVERSATIONS; id++)
    await DATASTORE.addChatConversation({ participants: peopleOf(id) });
  await write('chat_history', (rows) => {
    for (let seqno = 1; seqno <= MESSAGES; seqno++) {
      // The first 5000 messages go to conversation 1. The other 15,000 are spread over 2 to 200,
      // about 75 each: number 5001 leaves 26 when divided by 199 and goes to 28.
      const convId = seqno <= LONGEST ? 1 : 2 + (seqno % (CONVERSATIONS - 1));
      const participants = peopleOf(convId);
      const words = { from: participants[seqno % 2], time: seqno * 60_000, message: `Text ${seqno}` };
      const message = { ...words, _id: `old${seqno}`, convId, _read: true, _messageType: 'chatMessage' };
      rows.add({ seqno, message, participants });
    }
  });
}

export const stage = {
  async run() {
    await startModel();
    await fillStore();
    const summary = await timed(() => CHATMODEL.onStart().then(CHATMODEL.getConversationsSummary));

    const area = document.body.appendChild(document.createElement('div'));
    Object.assign(area.style, { height: '600px', overflow: 'auto' });
    const history = new History(area, () => {}, new AbortController().signal);
    const open = await timed(async () => history.show(await CHATMODEL.getChatMessages(1)));

    const texts = Array.from({ length: BURST }, (_, number) =>
      frames.text('1', 'colleague2', `New ${number}`),
    );
    const burst = await timed(() => hear(frames.room('1', 'colleague2'), ...texts));
    // The stored messages are all read, so the unread ones are exactly the burst. Text 5000 is the
    // last message of conversation 1 and proves that its end was drawn.
    const isRight =
      CHATMODEL.getSummary(2)?.numUnread === BURST && area.textContent.includes(`Text ${LONGEST}`);
    return { isRight, summary, open, burst };
  },
};

Object.assign(globalThis, { stage });
