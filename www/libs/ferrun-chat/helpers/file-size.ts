const units = ['Bytes', 'KB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB'];

/** A size as text, such as "1.5 KB". Tags of messages and rows of the cache hold such texts. */
export function getFileSize(bytes: number): string {
  if (!(bytes >= 1)) return '0 Bytes';
  const power = Math.floor(Math.log2(bytes) / 10);
  return `${Number((bytes / 1024 ** power).toFixed(2))} ${units[power]}`;
}

export function getBytesSize(size: string): number | '' {
  if (!size) return '';
  const power = units.findIndex((unit) => size.includes(unit));
  return Number.parseFloat(size) * 1024 ** Math.max(power, 0);
}
