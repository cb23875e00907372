import { omit } from 'es-toolkit';
import { qd$ } from '../../../core/bridge/promises.ts';
import { build } from '../../../core/build.ts';
import { LOG } from '../../../core/log.ts';
import { decryptText, encryptText } from '../../../core/text/openssl-aes.ts';
import type { SettingsTree } from '../../../core/settings/tree.ts';

const FILE = 'settings.txt';
const ENCRYPTED = 'encrypted:';

/** Whether the file may hold data that was never read. Such a file is kept beside the new one. */
let unread = true;

/** Reads the settings' file. Rejects when there is a text that cannot be read. */
export async function readSettingsFile(): Promise<SettingsTree> {
  unread = true;
  const text = await qd$.loadTextFile(FILE);
  const tree = text ? parse(text) : {};
  unread = false;
  return tree;
}

export async function writeSettingsFile(tree: SettingsTree): Promise<void> {
  if (unread) await keepUnread();
  // The search text is left out: people also type there to dial, and a number may be followed by a PIN.
  const lasting = omit(tree, ['corpSearchString']);
  const json = JSON.stringify(build.browser ? withoutPasswords(lasting) : lasting);
  await qd$.saveTextFile(FILE, ENCRYPTED + (await encryptText(json, build.settings.settingsPassphrase)));
}

async function keepUnread(): Promise<void> {
  const text = await qd$.loadTextFile(FILE);
  if (text) await qd$.saveTextFile(`${FILE}.bad`, text);
  unread = false;
}

/** Parses the file's text. Its errors quote nothing of it, since they are logged. */
function parse(text: string): SettingsTree {
  let tree: unknown;
  try {
    tree = JSON.parse(plainText(text.trim()));
  } catch {
    throw new Error(`${FILE} is damaged or was written under another passphrase`);
  }
  if (typeof tree !== 'object' || tree === null || Array.isArray(tree)) {
    throw new Error(`${FILE} holds no settings`);
  }
  return tree;
}

function plainText(text: string): string {
  if (!text.startsWith(ENCRYPTED)) return text;
  LOG.d('Settings', 'Loaded encrypted settings');
  return decryptText(text.slice(ENCRYPTED.length), build.settings.settingsPassphrase);
}

/**
 * Removes what a browser must not keep on the disk: the account's password, the copy of it that came with the
 * configuration, and a new password that waits until the server refuses the old one.
 */
function withoutPasswords(tree: SettingsTree): SettingsTree {
  const kept = withoutPassword(omit(tree, ['newPassword']));
  const { provisioned } = kept;
  return provisioned ? { ...kept, provisioned: withoutPassword(provisioned) } : kept;
}

function withoutPassword(tree: SettingsTree): SettingsTree {
  const account = tree.accounts?.name_of_account;
  if (!account?.zam?.password) return tree;
  const zam = { ...account.zam, password: { ...account.zam.password, value: '' } };
  return { ...tree, accounts: { ...tree.accounts, name_of_account: { ...account, zam } } };
}
