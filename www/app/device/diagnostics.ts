import { getServerVersion } from '../server/settings/versions/known-version.ts';
import { build } from '../core/build.ts';
import { LOG } from '../core/log.ts';
import { slots } from '../core/slots.ts';

/**
 * Uploads the log archive with the user's words. Each file is one text: its name, "$" and its content in
 * Base64. Progress is the part sent so far, from 0 to 1.
 */
export async function sendDiagnostics(
  brief: string,
  description: string,
  networkHelperLogs?: unknown,
  files?: readonly string[],
  onProgress?: (sent: number) => void,
): Promise<void> {
  LOG.i('settings', `Send Diagnostics: Short Description : ${brief} Long description : ${description}`);
  LOG.i('Dravix', `${buildText()}, Server: ${getServerVersion()}, Time: ${new Date()}`);
  const plugin = slots.PLATFORM_PLUGIN;
  if (!plugin) throw new Error('The platform cannot send diagnostics');
  await plugin.sendDiagnostics(brief, description, networkHelperLogs, files, onProgress);
}

/** Opens a mail in the device's own mail program, with the logs when asked. */
export async function sendDiagnosticsEmail(
  subject: string,
  body: string,
  attachLogs: boolean,
  to?: string,
  copyTo?: string,
  networkHelperLogs?: unknown,
): Promise<void> {
  LOG.i('Dravix', `${buildText()}, Time: ${new Date()}`);
  LOG.i('Dravix', `sendDiagnosticsEmail: ${subject}`);
  const plugin = slots.PLATFORM_PLUGIN;
  if (build.browser || !plugin) throw new Error('The platform cannot mail diagnostics');
  plugin.sendDiagnosticsEmail(subject, body, attachLogs, to, copyTo, networkHelperLogs);
}

function buildText(): string {
  const { appVersion, appVersionBuildTC, appPSPVersionBuildTC, os } = build;
  return `BuildNumber: ${appVersion} ${appVersionBuildTC}, PSP: ${appPSPVersionBuildTC || 'unknown'}, OS: ${os}`;
}
