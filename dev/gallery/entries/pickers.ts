/*
 * Runs the app's topic picker on four made-up topics by replacing one function of the shared cloud
 * object. The replacement must be in place before the view loads, and the end of the entry undoes
 * it.
 */
import { createDiv } from '../../../www/app/core/dom/elements.ts';
import { View } from '../../../www/app/core/view/view.ts';
import { ChatContent } from '../../../www/app/items/chat/chat-content.ts';
import { Ferrun } from '../../../www/app/cloud/index.ts';
import { section } from '../parts.ts';
import type { Entry } from './index.ts';

/**
 * Called by map, so the id is the position in the list, and only “Announcements”, at 0, counts the
 * user as a member.
 */
function topic(name: string, convId: number) {
  const stream = Object.assign(new ChatContent({ convId, isGroupChat: true }), {
    getIsMember: () => convId === 0,
  });
  // Defining the property works even where the class has only a getter for it, which a plain
  // assignment would not.
  return Object.defineProperty(stream, 'name', { value: name });
}

/** Shown here only, as no screen of the app opens this picker. */
export const topics: Entry = {
  name: 'topics',
  title: 'Picking topics',
  show(stage, signal) {
    section(stage, 'Picking topics', 'The user is a member of the first one already.');
    // A shallow copy taken before the replacement, so that it still holds the real function.
    const real = { ...Ferrun };
    const getStreams = async () => ['Announcements', 'Design', 'Launch', 'Running club'].map(topic);
    Object.assign(Ferrun, { getStreams });
    const view = View.loadView('selectTopics', { title: 'Topics' }, createDiv(stage, 'gallery-window'));
    signal.addEventListener('abort', () => {
      view.unload();
      Object.assign(Ferrun, real);
    });
  },
};
