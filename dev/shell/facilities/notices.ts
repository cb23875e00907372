import { html } from 'lit/html.js';
import { build } from '../../../www/app/core/build.ts';
import type { Kind } from '../../../www/app/core/notice-kinds.ts';
import { app } from '../app.ts';
import { answer, provide, shell, type Facility } from '../shell.ts';

/** The text of a notice that stands for several. */
interface Collated {
  collatedType: Kind;
  collatedId: string | number;
  collatedTitle: string;
  collatedText: string;
}

interface Notice {
  type: Kind;
  id: number;
  title: string;
  text: string;
  options: { convId?: string | number; isStream?: boolean } & Partial<Collated>;
}

const state = { standing: [] as Notice[], isFlashing: false, isVibrating: false };

function change(changes: Partial<typeof state>): void {
  Object.assign(state, changes);
  shell.changed();
}

/** Without an id, removes all notices of the type. */
function clearNotification(type: string, id: number): void {
  const isMeant = (notice: Notice) => notice.type === type && (Number.isNaN(id) || notice.id === id);
  change({ standing: state.standing.filter((notice) => !isMeant(notice)) });
}

/** Shows a notice. Windows has one for each kind, which sums up all that are open. */
function makeNotification(type: Kind, id: number, title: string, text: string, optionsText: string): void {
  const options: Notice['options'] = JSON.parse(optionsText);
  const { collatedType = type, collatedTitle = title, collatedText = text } = options;
  clearNotification(collatedType, build.win10 ? NaN : id);
  const notice = { type: collatedType, id, title: collatedTitle, text: collatedText, options };
  change({ standing: [...state.standing, notice] });
}

function activate({ type, id, options: { convId, isStream, collatedId } }: Notice): void {
  clearNotification(type, id);
  answer(() => {
    // Android keeps what belongs to a notice as texts.
    if (build.android || build.ios)
      app.kivo.app._onLocalNotifAction({ type, convId: convId && String(convId), isStream });
    else app.NOTIFICATIONS.handleNotifyActivated({ type, convId, notifyId: collatedId ?? id });
  });
}

export const notices: Facility = {
  name: 'Notices',
  install() {
    shell.hands.notices = { state, activate };
    const clearAll = () => change({ standing: [] });
    provide('zamPlugin', {
      makeNotification,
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
