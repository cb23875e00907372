import { texts as da } from './da.ts';
import { texts as de } from './de.ts';
import type { LocationTexts } from './en.ts';
import { texts as es } from './es.ts';
import { texts as esMx } from './es-mx.ts';
import { texts as fi } from './fi.ts';
import { texts as fr } from './fr.ts';
import { texts as frCa } from './fr-ca.ts';
import { texts as it } from './it.ts';
import { texts as nl } from './nl.ts';
import { texts as no } from './no.ts';
import { texts as pl } from './pl.ts';
import { texts as pt } from './pt.ts';
import { texts as ptBr } from './pt-br.ts';
import { texts as ru } from './ru.ts';
import { texts as sv } from './sv.ts';
import { texts as zh } from './zh.ts';
import { texts as zhTw } from './zh-tw.ts';

/** All languages except English. Only the build uses this: the component fetches the one file that it needs. */
export const translations: Record<string, LocationTexts> = {
  da,
  de,
  es,
  'es-mx': esMx,
  fi,
  fr,
  'fr-ca': frCa,
  it,
  nl,
  no,
  pl,
  pt,
  'pt-br': ptBr,
  ru,
  sv,
  zh,
  'zh-tw': zhTw,
};
