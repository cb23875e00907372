import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { en as chatEn, type ChatTexts } from '../www/libs/ferrun-chat/lang/en.ts';
import { translations as chats } from '../www/libs/ferrun-chat/lang/translations.ts';
import { en as locationEn, type LocationTexts } from '../www/libs/raybaum-location/lang/en.ts';
import { translations as locations } from '../www/libs/raybaum-location/lang/translations.ts';

/** The sources in each library's `lang` folder, and the names under which the elements fetch them. */
const fileNames: Record<string, readonly string[]> = {
  da: ['da'],
  de: ['de-DE'],
  es: ['es-ES'],
  'es-mx': ['es-MX', 'es-CL'],
  fi: ['fi'],
  fr: ['fr-FR'],
  'fr-ca': ['fr-CA'],
  it: ['it-IT'],
  nl: ['nl'],
  no: ['no', 'nb-NO'],
  pl: ['pl'],
  pt: ['pt-PT'],
  'pt-br': ['pt-BR'],
  ru: ['ru-RU'],
  sv: ['sv-SE'],
  zh: ['zh', 'zh-CN'],
  'zh-tw': ['zh-TW'],
};

interface LibraryTexts {
  chat: ChatTexts;
  location: LocationTexts;
}

export const english: LibraryTexts = { chat: chatEn, location: locationEn };

export const textsOf = (source: string): LibraryTexts => ({
  chat: chats[source]!,
  location: locations[source]!,
});

export const sources = Object.keys(fileNames);

/** Writes the language files that the chat and the location component fetch. */
export async function writeLibraryTexts(folder: string): Promise<void> {
  const write = async (name: string, { chat: { wz_catalogue, ...chat }, location }: LibraryTexts) => {
    const files = { 'wz-chat': chat, 'wz-catalogue': { wz_catalogue }, raybaum: location };
    for (const [library, texts] of Object.entries(files)) {
      await mkdir(join(folder, library), { recursive: true });
      await writeFile(join(folder, library, `${name}.json`), JSON.stringify(texts));
    }
  };
  await write('en', english);
  for (const source of sources) {
    const texts = textsOf(source);
    for (const name of fileNames[source]!) await write(name, texts);
  }
}
