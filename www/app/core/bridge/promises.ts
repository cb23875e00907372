import { kivo } from '../kivo.ts';
import { isDesktopHost } from './shell.ts';
import { fromJson } from '../utils/records.ts';

/** The shell's answers as promises. */
export const qd$ = {
  alert: (text: string): Promise<number> => new Promise((resolve) => kivo.alert(text, resolve)),
  /** Resolves when the user agrees, else rejects. */
  confirm: (text: string): Promise<void> =>
    new Promise((resolve, reject) =>
      kivo.confirm(text, (accepted) => (accepted ? resolve() : reject(new Error('The user has declined')))),
    ),
  /** Settles with the chosen button; never without exactly three of them. */
  multialert: (title: string, text: string, ...labels: string[]): Promise<number> =>
    new Promise((resolve) => kivo.multialert(title, text, resolve, ...labels)),
  /** 0 is no network, 2 a connection. */
  getNetworkStatus: (): Promise<number> => new Promise((resolve) => kivo.getNetworkStatus(resolve)),

  loadTextFile,

  async saveTextFile(name: string, data: unknown): Promise<void> {
    const text = typeof data === 'string' ? data : JSON.stringify(data);
    if (isDesktopHost()) {
      localStorage.setItem(name, text);
      return;
    }
    const written = await new Promise<boolean>((resolve) => kivo.saveTextFile(name, text, resolve));
    if (!written) throw new Error(`${name} was not written`);
  },

  wait: <Value>(ms: number, value?: Value): Promise<Value> =>
    new Promise((resolve) => setTimeout(() => resolve(value as Value), ms)),
  /** Makes a step for a promise chain that passes its value on after a pause. */
  makeWaitFunc:
    (ms: number) =>
    <Value>(value: Value): Promise<Value> =>
      qd$.wait(ms, value),

  /** Sends a prepared request and resolves with it once it is complete. `onProgress` gets each earlier state. */
  xhr: (
    request: XMLHttpRequest,
    body?: XMLHttpRequestBodyInit | null,
    onProgress?: (request: XMLHttpRequest) => void,
  ): Promise<XMLHttpRequest> =>
    new Promise((resolve, reject) => {
      request.onreadystatechange = () => {
        if (request.readyState !== XMLHttpRequest.DONE) onProgress?.(request);
        else if (request.status >= 200 && request.status < 300) resolve(request);
        else reject(request);
      };
      request.send(body);
    }),
};

async function loadTextFile(name: string): Promise<string>;
/** Gives the file's value, or null if the file is missing or empty. */
async function loadTextFile(name: string, json: true): Promise<unknown>;
async function loadTextFile(name: string, json?: boolean): Promise<unknown> {
  const text = isDesktopHost()
    ? localStorage.getItem(name)
    : await new Promise<string | undefined>((resolve, reject) =>
        kivo.loadTextFile(name, resolve, undefined, reject),
      );
  if (!json) return text ?? '';
  if (!text) return null;
  const value = fromJson(text);
  if (value === undefined) throw new Error(`${name} is no JSON`);
  return value;
}
