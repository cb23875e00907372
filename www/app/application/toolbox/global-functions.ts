// What hosts and their screens call by its name on the window, beside the objects in `globals.ts`. The app's own code
// imports the functions from where they are. Who renames one keeps its old name for hosts here.

export {
  chatMessageIsLink,
  chatMessageText,
  chatTitle,
  checkChatAvailable,
  contactName,
} from '../../chat/texts.ts';
export { initElement, localiseElements, mapElements } from '../../core/dom/frames.ts';
export { addSpinner, initSpinners, removeSpinner } from '../../core/dom/spinners.ts';
export {
  easeIntoPlace,
  easeIntoPlace as easeIntoPlaceWithTimeout,
  easeIntoPlaceX,
  easeIntoPlaceX as easeIntoPlaceXWithTimeout,
  easeIntoPlaceY,
  easeIntoPlaceY as easeIntoPlaceYWithTimeout,
  runTransition,
  runTransitionWithTimeout,
  setTranslate,
  setTranslateX,
  setTranslateY,
} from '../../core/dom/transitions.ts';
export { appURL, openUrl, parseUrlParameters } from '../../core/text/addresses.ts';
export {
  concatByteArrays,
  convertBase64StringToBinary,
  convertDataURIToBinary,
  decodeBase64,
  Uint8ToString,
} from '../../core/text/bytes.ts';
export { appendEmoticonText } from '../../core/text/chat-text.ts';
export { domainNameList } from '../../core/text/domain-names.ts';
export { ChatEmoticons } from '../../core/text/emoticons.ts';
export { dateString, durationString, format2, timeString } from '../../core/text/times.ts';
export { LOG_ALL_CLASS_METHODS, PRINT_STACK_TRACE } from '../../core/tracing/call-tracer.ts';
export { _getId, generateEnum, MakeSubclass } from '../../core/utils/enums.ts';
export {
  checkHasResult,
  checkHasResultMember,
  CommsFailError,
  CommsFailTimeout,
  ERROR_TYPE,
  ErrorResponseError,
  ExceptionError,
  NoFavouritesGroupError,
  ObjectNotFoundError,
  ParseError,
  Reject,
  thenCheckHasMember,
  Throw,
  TooManyLocationsError,
  TooManySchedulesError,
  UnexpectedResponseError,
} from '../../server/errors.ts';
export { stdHeader } from '../../views/header/std-header.ts';
export { lowercase, onOffToggle, removeClasses, setPropertiesList, vFluidDiv } from './view-shortcuts.ts';
