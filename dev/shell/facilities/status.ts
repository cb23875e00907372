/*
 * Plays the system around the app: the lock of the screen, the status menu of a desktop, and a
 * phone's own line with its permission. What the buttons and test hands set goes through `change`
 * into the one `state`, which the panels draw from. Whether the phone is in use is worked out from
 * that state and the softphone's calls; the app can ask for it and is also told when it changes.
 */
import { html } from 'lit/html.js';
import { build } from '../../../www/app/core/build.ts';
import type { permissions } from '../../../www/host/permissions.ts';
import { app } from '../app.ts';
import { answer, page, provide, shell, type Facility } from '../shell.ts';
import { hasConnectionService } from './android-version.ts';
import { hasCalls } from './softphone/calls.ts';

const state = { isLocked: false, isOnOwnLine: false, names: [] as string[], isCurrent: [] as boolean[] };

/**
 * Changes the object in place, as `shell.hands.statusMenu` holds the same one and would otherwise
 * show old values.
 */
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
    // The facilities are installed before the app runs, so the function is added to `app.kivo`
    // only once the page has loaded.
    window.addEventListener('load', () => Object.assign(app.kivo, { setPopupMenuOptions }));
  },
  // The two lists belong together by position: the entry at 1 is disabled if `isCurrent[1]` is
  // true.
  panel: () =>
    html`${state.names.map((name, at) => html`<button ?disabled=${state.isCurrent[at]} @click=${() => choose(name)}>${name}</button>`)}`,
};

const useOwnLine = (isOnOwnLine: boolean): void => change({ isOnOwnLine });

/** Newer systems count the softphone's calls among the phone's own. */
const isInUse = (): boolean => state.isOnOwnLine || ((build.ios || hasConnectionService()) && hasCalls());

let wasInUse = false;

/** An app in the background isn't told. */
function tellUse(): void {
  // Only a flip is told. If a softphone call starts during a mobile call, the answer stays true
  // and nothing is sent.
  const now = isInUse();
  if (now === wasInUse) return;
  // Noted in the background too, so a change that happened there isn't told later.
  wasInUse = now;
  if (!page.kivo.backgrounded) answer(() => app.ANDROID_PLUGIN.phoneStateChanged(now));
}

const PHONE_STATE = 'android.permission.READ_PHONE_STATE';
/** A code under which the app asks nothing. */
const NO_QUESTION = -1;

/**
 * Android asks for the microphone and for the phone's own calls in two questions. This phone's user allows the first
 * only, as many do.
 */
function refusePhoneState(): void {
  // Copied before `provide` puts the new functions in, so that these call the former ones and not
  // themselves.
  const others = { ...(globalThis as unknown as { zamPlugin: typeof permissions }).zamPlugin };
  // One refused name makes the answer for the whole list no.
  const hasPermissions = (names: string[]) => !names.includes(PHONE_STATE) && others.hasPermissions(names);
  provide('zamPlugin', {
    hasPermissions,
    async requestUserPermissions(names: string[], code: number) {
      if (!names.includes(PHONE_STATE)) return others.requestUserPermissions(names, code);
      // The real question is asked under another code, so that the app gets its result only from
      // the callback below.
      await others.requestUserPermissions(names, NO_QUESTION);
      answer(() =>
        page.kivo.permissionsCallback(
          code,
          names.map((name) => hasPermissions([name])),
        ),
      );
    },
  });
}

export const ownLine: Facility = {
  name: 'The phone’s own line',
  platforms: ['android', 'ios'],
  install() {
    shell.hands.ownLine = { use: useOwnLine };
    provide('zamPlugin', { getPhoneActiveState: isInUse });
    shell.watchers.push(tellUse);
    if (build.android) refusePhoneState();
  },
  // The label and the deed are made from the state at the time of the call, so the same entry
  // starts the mobile call and later ends it.
  mishaps: () => ({
    [state.isOnOwnLine ? 'End the mobile call' : 'Mobile call']: () => useOwnLine(!state.isOnOwnLine),
  }),
};
