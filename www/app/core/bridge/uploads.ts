import { answerFalse, AnswerSlot } from './answers.ts';
import { qdSendFiles, type QdSendFiles } from './shell.ts';

type Progress = (sent: number, total: number) => void;
type Done = (sent: boolean, ...details: unknown[]) => void;

const uploads = new AnswerSlot<Parameters<Done>>();

/** In ms: how long the shell may take to confirm that an upload was cancelled. */
const CANCELLED_WITHIN = 3000;

/** The calls that make up the next upload. They go to the shell once it is free. */
let calls: (() => void)[] = [];
let progress: Progress | undefined;
/** The progress callback of the upload under way. */
let running: Progress | undefined;

const add =
  <Name extends 'addText' | 'addFile' | 'addBase64' | 'addAsset' | 'setHeader'>(name: Name) =>
  (...[header, value]: Parameters<QdSendFiles[Name]>): void => {
    calls.push(() => qdSendFiles()[name](header, value));
  };

function submit(send: () => void, callback?: Done): void {
  const steps = [...calls, send];
  const onProgress = progress;
  calls = [];
  progress = undefined;
  const upload = () => {
    running = onProgress;
    for (const step of steps) step();
  };
  uploads.request(upload, callback, answerFalse(callback));
}

/**
 * Multipart uploads. The shell can only put one together at a time, so the parts of an upload are collected here.
 * They go to the shell with `send`, after the upload before has ended.
 */
export const sendFiles = {
  start(url: string): void {
    calls = [() => qdSendFiles().start(url)];
  },
  addText: add('addText'),
  addFile: add('addFile'),
  addBase64: add('addBase64'),
  setHeader: add('setHeader'),

  send: (callback?: Done): void => submit(() => qdSendFiles().send(), callback),
  // These two are not used by the app: they are for pages that hosts bring.
  addAsset: add('addAsset'),
  sendRaw: (a: unknown, b: unknown, c: unknown, callback?: Done): void =>
    submit(() => qdSendFiles().sendRaw(a, b, c), callback),
  cancel(): void {
    qdSendFiles().cancel();
    uploads.expire(CANCELLED_WITHIN);
  },

  /** Set this before `send`. The shell calls it, and reaches the callback of the upload under way. */
  get progress(): Progress {
    return (sent, total) => running?.(sent, total);
  },
  set progress(handler: Progress | undefined) {
    progress = handler;
  },
  callback: uploads.answer,
};
