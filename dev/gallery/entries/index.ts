import { View } from '../../../www/app/core/view/view.ts';
import { app } from './app.ts';
import { buttons } from './buttons.ts';
import { dialogs } from './dialogs.ts';
import { directory } from './directory.ts';
import { richText } from './editor.ts';
import { fields } from './fields.ts';
import { foundations } from './foundations.ts';
import { messages } from './messages.ts';
import { menus } from './menus.ts';
import { lists } from './lists.ts';
import { notices } from './notices.ts';
import { people } from './people.ts';
import { rows } from './rows.ts';
import { topics } from './pickers.ts';
import { helpDesk } from './help-desk.ts';
import { emergencyLocation } from './location.ts';

/** An entry of the gallery. It draws itself on the stage, and everything that it opens ends with the signal. */
export interface Entry {
  name: string;
  title: string;
  show(stage: HTMLElement, signal: AbortSignal): void;
}

const screen = (name: string, title: string, init = {}): Entry => ({
  name,
  title,
  show: (stage, signal) => {
    const view = View.loadView(name, init, stage);
    signal.addEventListener('abort', () => view.unload());
  },
});

/** What the gallery shows, in the order of its menu. */
export const groups: Record<string, Entry[]> = {
  Foundations: foundations,
  Controls: [...buttons, ...fields, ...lists, ...people, ...rows, ...directory],
  Chat: [...messages, helpDesk],
  'What floats': [...dialogs, ...menus, ...notices],
  Screens: [screen('license', 'Terms'), screen('deployu', 'Login'), topics, richText, emergencyLocation, app],
};
