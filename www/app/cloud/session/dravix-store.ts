import type { StorageAsync } from '../../../libs/ferrun-sdk.bundle/runtime/storage.ts';
import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import { decryptText, encryptText } from '../../core/text/openssl-aes.ts';
import { md5Of } from '../../core/text/md5.ts';
import { TAG } from '../constants.ts';

const NOT_FOUND = 'not found in store';

function refuse(key: string, reason: string): Promise<never> {
  LOG.d(TAG, `dravixStore: ${key}: ${reason}`);
  return Promise.reject(reason);
}

/** Where the SDK keeps its token: neither the names nor the values can be read as they lie. */
export const dravixStore = {
  async setItem(key: string, value: string): Promise<string> {
    localStorage.removeItem(key);
    if (!key || !value) return refuse(key, 'invalid parametres');
    localStorage.setItem(md5Of(key), await encryptText(value, build.settings.settingsPassphrase));
    return key;
  },

  /** An entry that doesn't decrypt is as good as none. */
  async getItem(key: string): Promise<string> {
    try {
      return decryptText(localStorage.getItem(md5Of(key)) ?? '', build.settings.settingsPassphrase);
    } catch {
      return refuse(key, NOT_FOUND);
    }
  },

  async removeItem(key: string): Promise<string> {
    if (localStorage.getItem(md5Of(key)) === null) return refuse(key, NOT_FOUND);
    localStorage.removeItem(md5Of(key));
    return key;
  },
};

/** The store as the SDK wants it, to which a missing entry is no failure. What its own store holds moves over. */
export function tokenStore(former: StorageAsync | undefined): StorageAsync {
  const takeOver = async (key: string) => {
    const value = await former?.getItem(key);
    if (value) await dravixStore.setItem(key, value);
    return value;
  };
  return {
    getItem: (key) => dravixStore.getItem(key).catch(() => takeOver(key)),
    setItem: dravixStore.setItem,
    removeItem: (key) => Promise.all([former?.removeItem(key), dravixStore.removeItem(key).catch(nullFunc)]),
  };
}
