import { stdHeader } from '../../views/header/std-header.ts';
import { initElement, localiseElements, mapElements } from '../../core/dom/frames.ts';
import { addSpinner, initSpinners, removeSpinner } from '../../core/dom/spinners.ts';
import { easeIntoPlace, easeIntoPlaceX, easeIntoPlaceY, setTranslate } from '../../core/dom/transitions.ts';
import { appURL, openUrl, parseUrlParameters } from '../../core/utils/addresses.ts';
import * as bytes from '../../core/text/bytes.ts';
import * as callTracer from '../../core/tracing/call-tracer.ts';
import { appendEmoticonText } from '../../core/text/chat-text.ts';
import * as chats from '../../chat/texts.ts';
import { domainNameList } from '../../core/text/domain-names.ts';
import { ChatEmoticons } from '../../core/text/emoticons.ts';
import * as tables from '../../core/utils/enums.ts';
import * as times from '../../core/text/times.ts';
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

  stdHeader,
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
