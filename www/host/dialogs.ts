import type { Quendar } from '../app/core/bridge/shell.ts';
import { answer, page } from './page.ts';

/** The answer if the dialog was closed without a button. */
const NONE = -1;

/** Answers with the position of the chosen button, counted from 0. */
export const dialogs: Pick<Quendar, 'multiAlert' | 'timedAlert' | 'nativeAlert'> = {
  multiAlert: (title, text, ...labels) => tell(ask(title, text, labels)),
  timedAlert: (title, text, timeout) => tell(ask(title, text, cancelOrOk(), timeout)),
  nativeAlert: (title, text) => tell(ask(title, text, [word('OK')])),
};

async function tell(choice: Promise<number>): Promise<void> {
  const button = await choice;
  answer(() => page.kivo.alertCallbackFunc(button));
}

/** The buttons of a question: the second one means yes. */
export const cancelOrOk = (): string[] => [word('Cancel'), word('OK')];

/** The app's own word in the user's language, or the key while its texts aren't loaded. */
export function word(key: 'Cancel' | 'OK' | 'NotImage' | 'SelectPhoto' | 'TakePhotoMob'): string {
  return page.Locale?.S?.[key] ?? key;
}

/** Shows a dialog and gives the position of the chosen button. After `timeout`, in ms, it closes by itself. */
export function ask(title: string, text: string, labels: string[], timeout = 0): Promise<number> {
  const dialog = document.createElement('dialog');
  dialog.className = 'host-dialog';
  dialog.role = 'alertdialog';
  dialog.ariaLabel = title;
  const buttons = labels.map((label, index) => {
    const button = element('button', label);
    button.className = 'button';
    button.onclick = () => dialog.close(String(index));
    return button;
  });
  const row = element('div');
  row.append(...buttons);
  dialog.append(element('h2', title), element('p', text), row);
  document.body.append(dialog);
  dialog.showModal();
  buttons.at(-1)?.focus();

  const timer = timeout > 0 ? setTimeout(() => dialog.close(), timeout) : undefined;
  return new Promise((resolve) => {
    dialog.onclose = () => {
      clearTimeout(timer);
      dialog.remove();
      resolve(dialog.returnValue ? Number(dialog.returnValue) : NONE);
    };
  });
}

function element<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, text = ''): HTMLElementTagNameMap[Tag] {
  const made = document.createElement(tag);
  made.textContent = text;
  return made;
}
