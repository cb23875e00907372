/** The calls that the host makes on the window, with their values. This module stands in for the app. */
export const heard: [entry: string, ...values: unknown[]][] = [];

const waiting = new Map<string, (values: unknown[]) => void>();

const hear =
  (entry: string) =>
  (...values: unknown[]): void => {
    heard.push([entry, ...values]);
    const answered = waiting.get(entry);
    waiting.delete(entry);
    answered?.(values);
  };

/** An object on which every member exists and records its calls. */
const listener = (path: string, parts: Record<string, object> = {}): object =>
  new Proxy(parts, { get: (_, name) => parts[String(name)] ?? hear(path + String(name)) });

export function installListener(): void {
  const entries = [
    'onStdLoad',
    '_onSize',
    '_onKivoResume',
    '_onKivoEnterBackground',
    '_onKivoEnterForeground',
  ];
  Object.assign(globalThis, Object.fromEntries(entries.map((entry) => [entry, hear(entry)])), {
    kivo: listener('', { sendFiles: listener('sendFiles.'), app: listener('app.') }),
    ANDROID_PLUGIN: listener('ANDROID_PLUGIN.'),
  });
}

/**
 * Sends a request and gives its answer. It fails if the answer comes within the call, which is too early for the
 * app.
 */
export function ask(entry: string, request: () => void): Promise<unknown[]> {
  return new Promise((resolve, reject) => {
    waiting.set(entry, () => reject(new Error(`${entry} was called inside the request`)));
    request();
    if (waiting.has(entry)) waiting.set(entry, resolve);
  });
}
