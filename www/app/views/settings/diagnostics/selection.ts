import { Locale } from '../../../core/locale.ts';

const MB = 2 ** 20;
export const LIMIT_MB = 15;
export const allowedTypes = [
  'bmp',
  'jpg',
  'jpeg',
  'png',
  'docx',
  'doc',
  'pdf',
  'xls',
  'xlsx',
  'mp4',
  'mov',
  'zip',
];

type Picked = Pick<File, 'name' | 'size'>;

export const megabytes = ({ size }: Picked): string => (size / MB).toFixed(2);

const isAllowed = ({ name }: Picked) => allowedTypes.some((type) => name.toLowerCase().endsWith(`.${type}`));

/** Decides which of the picked files are added. If all together are too large, none is. */
export function judgeSelection<File extends Picked>(attached: readonly File[], picked: readonly File[]) {
  const added = picked.filter((file) => isAllowed(file) && !attached.some(({ name }) => name === file.name));
  const isTooLarge = [...attached, ...added].reduce((total, { size }) => total + size, 0) > LIMIT_MB * MB;
  return {
    added: isTooLarge ? [] : added,
    isTooLarge,
    unsupported: picked.filter((file) => !isAllowed(file)),
  };
}

export function complaintOf(picked: readonly Picked[], isTooLarge: boolean, unsupported: readonly Picked[]) {
  const { S } = Locale;
  const listing = picked.map((file) => `${file.name} - ${megabytes(file)} MB \n`).join('');
  const size = `${S.BelowFileSizeExceeded} ${LIMIT_MB} ${S.MB} \n${listing}`;
  const types = `${S.BelowFileNotSupported}.\n${unsupported.map(({ name }) => name).join('\n')}`;
  if (unsupported.length === 0) return isTooLarge ? { text: size, title: S.FileSizeExceed } : undefined;
  return isTooLarge
    ? { text: `${size}\n\n${types}`, title: S.InvalidFiles }
    : { text: types, title: S.InvalidFileType };
}

/** A file's name for display. Names from the web are often escaped, but a "%" may also be part of the name. */
export function shownName(name: string): string {
  try {
    return decodeURI(name);
  } catch {
    return name;
  }
}
