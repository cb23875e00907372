import { COMMS } from '../server/http/index.ts';
import { inPath } from '../server/services/define.ts';
import { SERVICES } from '../server/services/index.ts';
import type { ShortcutEntry } from './entry.ts';

const PATH = '/kvt/rest/api/v1/keystore';

const onWire = ({ key, value }: ShortcutEntry) => ({ key, value: JSON.stringify(value) });

/** The user's entries on the server. A server that lacks a route answers with the number 501. */
async function ask(path: string, method: string, body?: object, counter?: string): Promise<unknown> {
  const answer = await COMMS.davavaRequest(path, method, body, counter);
  if (answer === 501) throw new Error(`The server can't ${method} in its keystore`);
  return answer;
}

export const keystore = {
  async read(): Promise<unknown[]> {
    const entries = (await ask(PATH, 'GET', undefined, 'ReadShortcuts')) ?? [];
    if (!Array.isArray(entries)) throw new Error('The keystore is no list');
    return entries;
  },
  post: (entry: ShortcutEntry, counter?: string) => ask(PATH, 'POST', onWire(entry), counter),
  /** From release 9.3 on. */
  put: (entry: ShortcutEntry) => SERVICES.updateKeyStore(entry.key, onWire(entry).value),
  /** From release 9.3.0.11 on. */
  putAll: (entries: readonly ShortcutEntry[]) => SERVICES.updateKeyStoreList(entries.map(onWire)),
  /** An empty answer means that nothing was deleted. */
  delete: async (key: string) => ask(`${PATH}/${inPath(key)}`, 'DELETE'),
};
