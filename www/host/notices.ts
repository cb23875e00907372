import { noticeSettings } from '../app/core/notice-kinds.ts';
import { atNextGesture } from './gesture.ts';
import { page } from './page.ts';

/** What the app says about a notice; the rest is for other platforms. */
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
    // Who has the page before them sees there what has come.
    if (Notification.permission !== 'granted' || (document.hasFocus() && !options.allowForeground)) return;

    const notice = show(`${type} ${id}`, title || text, {
      body: title ? text : '',
      // Somebody is waiting, so it stays until the app takes it back.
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
  /** Without an id, all of a type. */
  clearNotification(type: string, id: number): void {
    clear((key) => (Number.isNaN(id) ? key.startsWith(`${type} `) : key === `${type} ${id}`));
  },
  purgeNotifications(): void {
    clear(() => true);
  },
};

export const activeNotices = (): Record<string, Notification> =>
  Object.fromEntries([...shown.values()].map((notice) => [notice.data, notice]));

/** Phones' browsers have the class and refuse to make one. */
function show(key: string, title: string, options: NotificationOptions): Notification | undefined {
  // A notice that replaced the old one in its place would come without a sign.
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

/** Browsers want the question to follow a gesture. */
export function askForNotices(): void {
  if (asked || !('Notification' in window) || Notification.permission !== 'default') return;
  asked = true;
  atNextGesture(() => void Notification.requestPermission());
}
