import { credentialFor, makeUrl, server } from '../../server/http/server.ts';
import { zamUser } from '../../server/settings/account.ts';
import { WSP } from '../../server/socket/index.ts';
import { qd$ } from '../../core/bridge/promises.ts';
import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { tryCall } from '../../core/namespace.ts';
import { parseAnswer, zamPlugin } from './native.ts';

const ARCHIVE_HEADER = [
  'Content-Disposition: form-data; name="files[]"; filename="zamDebug.zip"',
  'Content-Type: application/zip',
].join('\r\n');

/** The archive is one file, which must not be written anew while it is being read. */
let last: Promise<unknown> = Promise.resolve();

export const diagnostics = {
  /**
   * Uploads the log archive. Of the network helper's logs and of attached files this platform has none.
   * Progress is the part sent so far, from 0 to 1.
   */
  sendDiagnostics(
    brief: string,
    description: string,
    _networkHelperLogs?: unknown,
    _files?: readonly string[],
    onProgress?: (sent: number) => void,
  ): Promise<void> {
    const upload = last.then(() => send(brief, description, onProgress));
    last = upload.catch(() => {});
    return upload;
  },
  cancelSendDiagnostics: (): void => tryCall(kivo.sendFiles.cancel),

  sendDiagnosticsEmail(
    subject?: string,
    body?: string,
    attachLogs?: unknown,
    to?: string,
    copyTo?: string,
    _networkHelperLogs?: unknown,
  ): void {
    zamPlugin().sendDiagnosticsEmail(subject ?? '', body ?? '', Boolean(attachLogs), to ?? '', copyTo ?? '');
  },

  removeCrashLog: (): void => zamPlugin().removeCrashLogs(),
};

async function send(brief: string, description: string, onProgress?: (sent: number) => void): Promise<void> {
  // Packing keeps the page busy; what the user pressed should show first.
  await qd$.wait(0);
  const archive = makeArchive();
  const url = address();

  // The native part reads the file by itself: no copy of it passes through the page.
  const { sendFiles } = kivo;
  sendFiles.start(url);
  sendFiles.addFile(ARCHIVE_HEADER, archive);
  for (const [name, value] of Object.entries(fields(brief, description))) {
    if (value) sendFiles.addText(`Content-Disposition: form-data; name="${name}"`, value);
  }
  const credential = credentialFor(url);
  if (credential) sendFiles.setHeader('Authorization', credential);
  sendFiles.progress = (sent, total) => onProgress?.(sent / total);
  const isSent = await new Promise<boolean>((resolve) => sendFiles.send(resolve));
  if (!isSent) throw new Error('The diagnostics were not sent');
  zamPlugin().removeCrashLogs();
}

function makeArchive(): string {
  const { fileName, error } = Object(parseAnswer('makeLogArchive', zamPlugin().makeLogArchive()));
  if (error || !fileName) throw new Error(`There is no log archive: ${error ?? 'it has no name'}`);
  return fileName;
}

function address(): string {
  if (build.debug && build.localSendDiagnosticsUrl) return build.localSendDiagnosticsUrl;
  if (!server.host) throw new Error("Diagnostics go to the account's server, and there is none yet");
  WSP.sendMessageForDebugTrace();
  return makeUrl('/kvt/feedback/error.py');
}

/** In the order in which the server expects them. */
const fields = (brief: string, description: string): Record<string, string> => ({
  error_briefdescription: brief,
  error_userdescription: description,
  application_userid: zamUser(),
  application_productname: `${build.appName} (${build.clientName})`,
  application_productversion: `${build.appVersion}.${build.appVersionBuild}`,
  application_build: build.appVersionBuildTC,
  application_build_psp: build.appPSPVersionBuildTC,
});
