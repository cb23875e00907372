import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';

/** What only the Windows desktop's shell does with messages. */
interface WindowsHost {
  /** Gives the path of the local copy. */
  win10DownloadFile?(url: string, fileType: string): Promise<string>;
  removeDownload?(url: string, isLocal: boolean, fileType: string): void;
  /** It also takes the name under which the file is attached. */
  sendEmail?(to: string, subject: string, body: string, path: string, name: string): unknown;
  checkIfEmailClientInstalled?(): Promise<boolean>;
}

/** Has none of it on other platforms. */
export function windowsHost(): WindowsHost {
  return build.win10 ? (kivo as WindowsHost) : {};
}
