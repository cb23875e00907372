import { Locale } from '../../core/locale.ts';
import { hashStr } from '../../core/text/hash.ts';
import { zamPlugin } from './native.ts';

/** What a notice needs beside its texts; whatever else a caller gives goes along. */
export interface NoticeOptions {
  isPSP?: unknown;
  isWarning?: unknown;
  allowForeground?: unknown;
  maxPriority?: unknown;
  uri?: string;
  conversationId?: string | number;
  pspCallId?: string | number;
  [option: string]: unknown;
}

/** The app names some notices by text. */
type NoticeId = string | number | null;

const HIGHEST_ID = 2 ** 31 - 2;

/** The native part's number of a notice. Without an id there is none, which stands for all notices of the type. */
function numberOf(id?: NoticeId): number {
  return (typeof id === 'string' ? hashStr(id) : (id ?? NaN)) % HIGHEST_ID;
}

function setNotification(
  type: string,
  id: NoticeId,
  title: string,
  text: string,
  options: NoticeOptions = {},
): void {
  const complete = {
    ...options,
    isPSP: Boolean(options.isPSP),
    isWarning: Boolean(options.isWarning),
    allowForeground: Boolean(options.allowForeground),
    maxPriority: Boolean(options.maxPriority),
    uri: options.uri || '',
    conversationId: options.conversationId || '',
    pspCallId: options.pspCallId || '',
  };
  zamPlugin().makeNotification(type, numberOf(id), title, text, JSON.stringify(complete));
}

export const notices = {
  hashStr,
  setNotification,
  clearNotification: (type: string, id?: NoticeId): void => zamPlugin().clearNotification(type, numberOf(id)),

  /** The native part calls it when a headset can't take calls for want of its maker's app. */
  onJabraServiceMissing(): void {
    const uri = 'market://details?id=com.gnnetcom.jabraservice';
    const { Dravix, JabraServiceRequest } = Locale.S;
    setNotification('jabra', 'jabra', Dravix, JabraServiceRequest, { isPsp: true, isWarning: true, uri });
  },
};
