import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';

/** What only the Windows desktop's shell does with messages. */
interface WindowsHost {
  /** Gives the path of the local copy. */
  win10DownloadFile?(url: string, fileType: string): Promise<string>;
  removeDownload?(url: string, isLocal: boolean, fileType: string): void;
  checkIfEmailClientInstalled?(): Promise<boolean>;
}

/** Has none of it on other platforms. */
export function windowsHost(): WindowsHost {
  return build.win10 ? (kivo as WindowsHost) : {};
}
