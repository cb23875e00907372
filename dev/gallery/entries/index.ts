import { View } from '../../../www/app/core/view.ts';
import { richText } from './editor.ts';
import { foundations } from './foundations.ts';
import { notices } from './notices.ts';

/** One thing to look at: it draws itself on the stage, and ends what it opened with the signal. */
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
  'What floats': notices,
  Screens: [screen('license', 'Terms'), screen('deployu', 'Login'), richText],
};
