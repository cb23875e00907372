import { html } from 'lit/html.js';
import { build } from '../../../www/app/core/build.ts';
import type { Kind } from '../../../www/app/device/notices/kinds.ts';
import { app } from '../app.ts';
import { answer, provide, shell, type Facility } from '../shell.ts';

interface Notice {
  type: Kind;
  id: number;
  title: string;
  text: string;
  options: { convId?: string | number; isStream?: boolean };
}

const state = { standing: [] as Notice[], isFlashing: false, isVibrating: false };

function change(changes: Partial<typeof state>): void {
  Object.assign(state, changes);
  shell.changed();
}

/** Without an id, all of a type. */
function clearNotification(type: string, id: number): void {
  const isMeant = (notice: Notice) => notice.type === type && (Number.isNaN(id) || notice.id === id);
  change({ standing: state.standing.filter((notice) => !isMeant(notice)) });
}

function activate({ type, id, options: { convId, isStream } }: Notice): void {
  clearNotification(type, id);
  answer(() => {
    if (build.android) app.kivo.app._onLocalNotifAction({ type, convId, isStream });
    else app.NOTIFICATIONS.handleNotifyActivated({ type, convId, notifyId: convId ?? 'none' });
  });
}

export const notices: Facility = {
  name: 'Notices',
  install() {
    shell.hands.notices = { state, activate };
    const clearAll = () => change({ standing: [] });
    provide('zamPlugin', {
      makeNotification(type: Kind, id: number, title: string, text: string, options: string) {
        clearNotification(type, id);
        change({ standing: [...state.standing, { type, id, title, text, options: JSON.parse(options) }] });
      },
      clearNotification,
      purgeNotifications: clearAll,
      clearAllNotifications: clearAll,
      flashTaskbar: () => change({ isFlashing: true }),
      clearFlashTaskbar: () => change({ isFlashing: false }),
      startVibration: () => change({ isVibrating: true }),
      stopVibration: () => change({ isVibrating: false }),
    });
  },
  panel: () => html`
    ${state.isFlashing ? html`<p>The taskbar flashes.</p>` : ''}
    ${state.isVibrating ? html`<p>The phone vibrates.</p>` : ''}
    ${state.standing.map(
      (notice) =>
        html`<button title=${JSON.stringify(notice.options)} @click=${() => activate(notice)}>
          ${notice.title}: ${notice.text}
        </button>`,
    )}
  `,
};
