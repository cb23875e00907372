import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';

/** What only the Windows desktop's shell does with messages. */
interface WindowsHost {
  /** Gives the path of the local copy. */
  win10DownloadFile?(url: string, fileType: string): Promise<string>;
  removeDownload?(url: string, isLocal: boolean, fileType: string): void;
  /** `name` is the one under which the file is attached. */
  sendEmail?(to: string, subject: string, body: string, path: string, name: string): unknown;
  checkIfEmailClientInstalled?(): Promise<boolean>;
}

/** The Windows shell. On other platforms it lacks all of these functions. */
export function windowsHost(): WindowsHost {
  return build.win10 ? (kivo as WindowsHost) : {};
}
