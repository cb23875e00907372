import { initElement, localiseElements, mapElements } from '../frames.ts';
import { addSpinner, initSpinners, removeSpinner } from '../spinners.ts';
import { easeIntoPlace, easeIntoPlaceX, easeIntoPlaceY, setTranslate } from '../transitions.ts';
import { appURL, openUrl, parseUrlParameters } from '../utils/addresses.ts';
import * as bytes from './bytes.ts';
import * as callTracer from './call-tracer.ts';
import { appendEmoticonText } from './chat-text.ts';
import * as chats from './chats.ts';
import { domainNameList } from './domain-names.ts';
import { ChatEmoticons } from './emoticons.ts';
import * as tables from './tables.ts';
import * as times from './times.ts';
import * as viewShortcuts from './view-shortcuts.ts';

/** What hosts and their screens call by its name on the window. The app's own code imports the functions. */
export const globalFunctions = {
  ...times,
  ...bytes,
  ...chats,
  appendEmoticonText,
  ChatEmoticons,
  domainNameList,
  ...tables,
  parseUrlParameters,
  openUrl,
  appURL,
  ...callTracer,

  ...viewShortcuts,
  initElement,
  mapElements,
  localiseElements,
  initSpinners,
  addSpinner,
  removeSpinner,
  setTranslate,
  easeIntoPlaceWithTimeout: easeIntoPlace,
  easeIntoPlaceXWithTimeout: easeIntoPlaceX,
  easeIntoPlaceYWithTimeout: easeIntoPlaceY,
};
