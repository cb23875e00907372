import { kivo } from '../kivo.ts';
import { AnswerSlot } from './answers.ts';
import { forward, qdProgress, quendar } from './shell.ts';

/** The callbacks of dialogs that may end without an answer. A new dialog replaces the callback of the one before. */
export interface DialogSlots {
  onActionSheetChoice?: ((choice: unknown) => void) | undefined;
  onDatePicked?: ((date: unknown) => void) | undefined;
  onDateCancelled?: (() => void) | undefined;
  onFileViewFailed?: ((failure: unknown) => void) | undefined;
  idleCallback?: (() => void) | undefined;
  wakeCallback?: (() => void) | undefined;
}

const alerts = new AnswerSlot<[button: number]>();

/** The shell's own dialogs. */
export const dialogs = {
  progress: {
    cancelCallback: undefined as (() => void) | undefined,
    /** `cancel` is the button's text, or a function that is called by the shell's own button. */
    show(title: string, progress = 0, cancel?: string | (() => void)): void {
      if (typeof cancel === 'function') dialogs.progress.cancelCallback = cancel;
      qdProgress().show(title, progress, typeof cancel === 'function' ? 'true' : (cancel ?? ''));
    },
    ...forward(qdProgress, { update: 3, dismiss: 0 }),
  },

  // The rest is for pages that hosts bring: the app has dialogs of its own.
  /** Shows nothing unless there are three buttons, as the shell knows no other number. */
  multialert(title: string, text: string, callback: (button: number) => void, ...labels: string[]): void {
    const [first, second, third] = labels;
    if (labels.length !== 3) return;
    alerts.request(() => quendar().multiAlert(title, text, first!, second!, third!), callback);
  },
  timedAlert(title: string, text: string, yes?: () => void, no?: () => void, timeout = 0): void {
    alerts.request(
      () => quendar().timedAlert(title, text, timeout),
      (button) => (button === 1 ? yes : no)?.(),
    );
  },
  nativeAlert(title: string, text: string, done?: () => void): void {
    alerts.request(
      () => quendar().nativeAlert(title, text),
      () => done?.(),
    );
  },
  alertCallbackFunc: alerts.answer,

  actionSheet(title: string, onChoice: (choice: unknown) => void, ...labels: string[]): void {
    kivo.onActionSheetChoice = onChoice;
    quendar().actionSheet([title, ...labels]);
  },
  pickDate(
    initial?: Date | number | null,
    earliest?: Date | number | null,
    latest?: Date | number | null,
    picked?: (date: unknown) => void,
    cancelled?: () => void,
  ): unknown {
    kivo.onDatePicked = picked;
    kivo.onDateCancelled = cancelled;
    return quendar().pickDate(dayNumber(initial), dayNumber(earliest), dayNumber(latest));
  },
  launchFileViewer(file: string, type: string, failed?: (failure: unknown) => void): void {
    kivo.onFileViewFailed = failed;
    quendar().launchFileViewer(file, type);
  },
  /** `idle` and `wake` are functions, or texts that the shell understands. */
  setIdleTimer(
    seconds: number,
    idle?: string | (() => void),
    wake?: string | (() => void),
    extra?: unknown,
  ): void {
    if (typeof idle === 'function') kivo.idleCallback = idle;
    if (typeof wake === 'function') kivo.wakeCallback = wake;
    const [idleText, wakeText] = [idle, wake].map((value) => (typeof value === 'string' ? value : null));
    quendar().setIdleTimer(seconds, 0, idleText!, wakeText!, typeof extra === 'string' ? extra : '');
  },
};

/**
 * The number by which the date picker knows a day: 32 for each month since the year 0, plus the day. 0 means no
 * date.
 */
function dayNumber(date?: Date | number | null): number {
  if (date === undefined || date === null) return 0;
  const day = new Date(date);
  return 32 * (12 * day.getFullYear() + day.getMonth()) + day.getDate();
}
