import type { ChatViewConfig } from '../../records/config.ts';

export const maxFileSize = 10_000_000;
export const maxFileSizeMb = 10;
const mostPending = 10;

type Described = Pick<File, 'name' | 'size' | 'type'>;

export type FileRefusal = 'twice' | 'tooMany' | 'empty' | 'type' | 'tooLarge';

/** Whether the host takes files of the type. A broken pattern refuses every file. */
function checkAllowedFileType(type: string, { allowedFileTypes, blockedFileTypes }: ChatViewConfig): boolean {
  const matches = (pattern: string) => new RegExp(pattern).test(type);
  try {
    return (allowedFileTypes?.some(matches) ?? true) && !blockedFileTypes?.some(matches);
  } catch {
    return false;
  }
}

/** Why a file can't be added to those that wait to be sent; undefined if it can. */
export function refusalOf(
  file: Described,
  pending: Described[],
  config: ChatViewConfig,
): FileRefusal | undefined {
  if (pending.some(({ name, size }) => name === file.name && size === file.size)) return 'twice';
  if (pending.length >= mostPending) return 'tooMany';
  if (!file.size) return 'empty';
  if (!checkAllowedFileType(file.type, config)) return 'type';
  return file.size > maxFileSize ? 'tooLarge' : undefined;
}

/** The type that an upload names: only videos that players take go up as what they are. */
export const uploadTypeOf = (type: string): string =>
  /^video\/(?:mp4|webm|ogg)/.test(type) ? type : 'application/octet-stream';
