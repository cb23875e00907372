import { html } from 'lit/html.js';
import { app } from '../app.ts';
import { answer, page, provide, shell, type Facility } from '../shell.ts';

const state = { isLocked: false, isOnOwnLine: false, names: [] as string[], isCurrent: [] as boolean[] };

function change(changes: Partial<typeof state>): void {
  Object.assign(state, changes);
  shell.changed();
}

function lock(isLocked: boolean): void {
  change({ isLocked });
  answer(() => {
    app.STATUS.setDeviceLocked(isLocked);
    void app.STATUS.setAwayLockedStatus(isLocked);
  });
}

export const screenLock: Facility = {
  name: 'Screen',
  platforms: ['osx', 'win10'],
  install: () => (shell.hands.screen = { lock }),
  panel: () =>
    html`<button @click=${() => lock(!state.isLocked)}>${state.isLocked ? 'Unlock' : 'Lock'}</button>`,
};

const choose = (name: string) => answer(() => app.kivo.onPopupMenuOptionState?.(name));

export const statusMenu: Facility = {
  name: 'Status menu',
  platforms: ['osx'],
  install() {
    shell.hands.statusMenu = { state, choose };
    const setPopupMenuOptions = (names: string[], isCurrent: boolean[]) => change({ names, isCurrent });
    window.addEventListener('load', () => Object.assign(app.kivo, { setPopupMenuOptions }));
  },
  panel: () =>
    html`${state.names.map((name, at) => html`<button ?disabled=${state.isCurrent[at]} @click=${() => choose(name)}>${name}</button>`)}`,
};

/** An app in the background isn't told. */
function useOwnLine(isOnOwnLine: boolean): void {
  change({ isOnOwnLine });
  if (!page.kivo.backgrounded) answer(() => app.ANDROID_PLUGIN.phoneStateChanged(isOnOwnLine));
}

export const ownLine: Facility = {
  name: 'The phone’s own line',
  platforms: ['android', 'ios'],
  install() {
    shell.hands.ownLine = { use: useOwnLine };
    provide('zamPlugin', { getPhoneActiveState: () => state.isOnOwnLine });
  },
  mishaps: () => ({
    [state.isOnOwnLine ? 'End the mobile call' : 'Mobile call']: () => useOwnLine(!state.isOnOwnLine),
  }),
};
