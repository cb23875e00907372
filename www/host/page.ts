import type { App } from '../app/application/app.ts';
import type { Kivo } from '../app/core/kivo.ts';
import type { AndroidPlugin } from '../app/device/plugin/index.ts';
import type { globals } from '../app/globals.ts';

/** What the page opens when a notice is clicked. */
interface NoticeAction {
  type: string;
  convId: string | number | null;
  isStream: boolean;
}

type Entry =
  'onStdLoad' | '_onSize' | '_onKivoResume' | '_onKivoEnterBackground' | '_onKivoEnterForeground' | 'Locale';

/** The page as the host sees it: only what is on the window. */
interface Page extends Pick<typeof globals, Entry> {
  kivo: Kivo & { app: App & { _onLocalNotifAction?(action: NoticeAction): void } };
  ANDROID_PLUGIN?: typeof AndroidPlugin;
}

export const page = globalThis as unknown as Page;

const answers: (() => void)[] = [];
let wake: MessagePort | undefined;

/**
 * Gives an answer in a task of its own, never inside the call that asked. Timers would do as well, but those of
 * a hidden page may run only once a minute, and the next request waits for this answer.
 */
export function answer(give: () => void): void {
  wake ??= openWakePort();
  answers.push(give);
  wake.postMessage(null);
}

function openWakePort(): MessagePort {
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = () => answers.shift()?.();
  return port2;
}
