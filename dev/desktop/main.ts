import { app } from './app.ts';
import { floater } from './floater.ts';
import { element, mainWindow, openMainWindow } from './main-window.ts';

const isOn = (name: 'zero' | 'silent' | 'offline') => element<HTMLInputElement>(name).checked;
const trayEntry = element<HTMLButtonElement>('show');

/** What the stand-in inside the frame finds around it. */
const desktop = {
  mainWindow,
  floater,
  isOn,
  offerTrayEntry: (isOffered: boolean): void => void (trayEntry.disabled = !isOffered),
};
export type Desktop = typeof desktop;

trayEntry.onclick = () => {
  mainWindow.show(true);
  app().onUserClickedShowDravix();
};
element('offline').onchange = () => app().dispatchEvent(new Event(isOn('offline') ? 'offline' : 'online'));
Object.assign(globalThis, { desktop });
openMainWindow();
