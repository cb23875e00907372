import styles from '../www/styles/app.css?inline';
import { screens } from '../www/app/application/screens.ts';
import { Messenger } from '../www/app/core/bus.ts';
import { kivo } from '../www/app/core/kivo.ts';
import { Locale } from '../www/app/core/locale.ts';
import { setScreens, View } from '../www/app/core/view/view.ts';
import { LOCATIONS } from '../www/app/presence/places/index.ts';
import { SCHEDULES } from '../www/app/presence/schedules.ts';
import { SERVICES } from '../www/app/server/services/index.ts';
import { SETTINGS } from '../www/app/server/settings/index.ts';
import { user } from '../www/app/server/user/state.ts';
import { STORAGE } from '../www/app/store/storage.ts';
import { en } from '../www/lang/en.ts';

const frame = document.createElement('div');

const many = <Item>(count: number, make: (id: number) => Item): Item[] =>
  Array.from({ length: count }, (_, index) => make(index + 1));

export const stage = {
  async fill(): Promise<void> {
    document.head.append(Object.assign(document.createElement('style'), { textContent: styles }));
    Object.assign(kivo, { app: { pages: { currentPage: 'ringgroup' } }, logCheckpoint() {}, log() {} });
    Messenger.setViewTree(View.sendBroadcastMessage);
    setScreens(screens);
    Object.assign(Locale, en);
    document.body.replaceChildren(frame);
    user.account.allowGroupPresenceControl = true;
    Object.assign(SETTINGS, { save: async () => {} });
    Object.assign(SERVICES, {
      getGroupInfo: async () => ({ groupInfo: many(50, (id) => ({ groupNumber: id })) }),
    });
    Object.assign(STORAGE, {
      getSchedules: async () => many(25, (id) => ({ id, daysToTrigger: id, hour: 8, min: id })),
      getCorpLocations: async () => many(500, (id) => ({ id: 10_000 + id, name: `Office ${id}` })),
      getPersonalLocations: async () => ({}),
      getCorpLocEnableList: async () => [],
    });
    await Promise.all([SCHEDULES.onStart(), LOCATIONS.onStart(), document.fonts.ready]);
  },

  /** The time until the page's switches are on the screen, in ms. */
  async open(name: string, rows: number): Promise<number> {
    const start = performance.now();
    View.loadView(name, { isTab: true }, frame);
    await new Promise((resolve) => setTimeout(resolve));
    void frame.offsetHeight;
    const took = performance.now() - start;
    if (frame.querySelectorAll('[role=switch]').length < rows) throw new Error(`Not all was drawn: ${name}`);
    return took;
  },
};

Object.assign(globalThis, { stage });
