// What kind of file a name stands for.
const extensions = {
  image: ['jpg', 'png', 'gif', 'jpeg', 'tiff'],
  'web-audio': ['webm'],
  doc: ['doc', 'docx'],
  xls: ['xls', 'xlsx'],
  powerpoint: ['ppt', 'pptx'],
  pdf: ['pdf'],
  eps: ['eps'],
  psd: ['psd'],
  ai: ['ai'],
};

export type FileType = keyof typeof extensions | 'data';

/** In lower case; null for a name without a dot. */
export function getExtFromFileName(name: string): string | null {
  return name.includes('.') ? name.slice(name.lastIndexOf('.') + 1).toLowerCase() : null;
}

export function getFileTypeFromName(name: string): FileType {
  const extension = getExtFromFileName(name) ?? '';
  const [type = 'data'] = Object.entries(extensions).find(([, known]) => known.includes(extension)) ?? [];
  return type as FileType;
}
