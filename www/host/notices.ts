import { noticeSettings } from '../app/core/notice-kinds.ts';
import { atNextGesture } from './gesture.ts';
import { page } from './page.ts';

/** The part of the app's options that matters in a browser. */
interface NoticeOptions {
  allowForeground?: boolean;
  conversationId?: string | number;
  convId?: string | number;
  isStream?: boolean;
  name?: string;
}

const shown = new Map<string, Notification>();
let asked = false;

export const notices = {
  makeNotification(type: string, id: number, title: string, text: string, optionsText: string): void {
    const options = JSON.parse(optionsText) as NoticeOptions;
    if (!('Notification' in window)) return;
    askForNotices();
    // Somebody who has the page in front of them sees there what has come.
    if (Notification.permission !== 'granted' || (document.hasFocus() && !options.allowForeground)) return;

    const notice = show(`${type} ${id}`, title || text, {
      body: title ? text : '',
      // Somebody is waiting for an answer, so the notice stays until the app removes it.
      requireInteraction: noticeSettings.some(({ name, rings }) => rings && name === type),
      data: options.name,
    });
    if (!notice) return;
    notice.onclick = () => {
      window.focus();
      notice.close();
      const convId = options.conversationId || options.convId || null;
      page.kivo.app._onLocalNotifAction?.({ type, convId, isStream: Boolean(options.isStream) });
    };
  },
  /** Without an id, removes all notices of the type. */
  clearNotification(type: string, id: number): void {
    clear((key) => (Number.isNaN(id) ? key.startsWith(`${type} `) : key === `${type} ${id}`));
  },
  purgeNotifications(): void {
    clear(() => true);
  },
};

export const activeNotices = (): Record<string, Notification> =>
  Object.fromEntries([...shown.values()].map((notice) => [notice.data, notice]));

/** Shows a notice. Phones' browsers have the class but refuse to make one. */
function show(key: string, title: string, options: NotificationOptions): Notification | undefined {
  // Closed first: a notice that only replaces the old one may come without a sound.
  shown.get(key)?.close();
  try {
    const notice = new Notification(title, options);
    shown.set(key, notice);
    notice.onclose = () => {
      if (shown.get(key) === notice) shown.delete(key);
    };
    return notice;
  } catch (error) {
    console.warn('This browser shows no notices', error);
    return undefined;
  }
}

function clear(isMeant: (key: string) => boolean): void {
  for (const [key, notice] of shown) {
    if (!isMeant(key)) continue;
    notice.close();
    shown.delete(key);
  }
}

/** Asks at the user's next gesture, as browsers require. */
export function askForNotices(): void {
  if (asked || !('Notification' in window) || Notification.permission !== 'default') return;
  asked = true;
  atNextGesture(() => void Notification.requestPermission());
}
