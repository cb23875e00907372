import { kivo } from '../kivo.ts';
import { LOG } from '../log.ts';
import { answerFalse, AnswerSlot } from './answers.ts';
import { nextRequestId } from './request-ids.ts';
import { quendar } from './shell.ts';

/** Gets the shell's answer as it is. While more answers are to come, it stays registered if it returns true. */
type PictureCallback = (id: number, type: number, more: boolean, ...values: unknown[]) => unknown;
type PhotoCallback = (taken: boolean, nameOrError?: string, dataUrl?: string) => void;
type GestureCallback = (gesture: 'swiperight' | 'swipeleft') => void;

/** The handler for swipes over native layers. A new one replaces the one before. */
export interface GestureSlot {
  onNativeGesture?: GestureCallback | undefined;
}

const SWIPE_RIGHT = 5;
const SWIPE_LEFT = 6;

const photos = new AnswerSlot<Parameters<PhotoCallback>>(true);
const requests = new Map<number, PictureCallback>();

function newRequest(callback?: PictureCallback): number {
  const id = nextRequestId();
  if (callback) requests.set(id, callback);
  return id;
}

/** Photos, and the pictures and videos that native code shows. */
export const pictures = {
  /** Source "c" is the camera, "p" the library; the picture comes scaled to `size` pixels. */
  takePhoto(source?: string, size?: number, callback?: PhotoCallback, flag?: boolean): void {
    photos.request(
      () => quendar().takePhoto(source || 'c', size || 640, flag === true ? 'true' : 'false'),
      callback,
      answerFalse(callback),
    );
  },
  photoCallback: photos.answer,

  // The app uses none of these: they are for pages that hosts bring.
  GETIMAGE_DATA: 1,
  GETIMAGE_ERROR: 2,
  GETIMAGE_STREAMSTARTED: 3,
  GETIMAGE_STREAMENDED: 4,
  SWIPE_RIGHT,
  SWIPE_LEFT,
  getImageData(a: unknown, b: unknown, callback: PictureCallback): void {
    quendar().getImageData(newRequest(callback), a, b, false, '', '', '');
  },
  showVideo(a: unknown, b: unknown, callback: PictureCallback, d: unknown = ''): void {
    quendar().getImageData(newRequest(callback), a, b, true, d, '', '');
  },
  stopVideo(id: number, flag?: unknown): void {
    quendar().getImageData(id, '', '', Boolean(flag), '', '', '');
  },
  videoProgress(a: unknown = '', b: unknown = ''): void {
    quendar().videoProgress(a, b);
  },
  sizeVideoView(a: unknown, callback: PictureCallback, x?: unknown, y?: unknown, z?: unknown): void {
    const [size, left, top, depth] = [a, x, y, z].map((value) => (typeof value === 'number' ? value : -1));
    quendar().sizeVideoView(newRequest(callback), size!, left!, top!, depth!);
  },

  showPluginVideo(
    kind: string,
    options: object,
    callback?: PictureCallback,
    onGesture?: GestureCallback,
  ): void {
    kivo.onNativeGesture = onGesture;
    quendar().showNativeVideo(newRequest(callback), kind, JSON.stringify(options));
  },
  showNativeVideo(
    url: string,
    _unused: unknown,
    callback?: PictureCallback,
    onGesture?: GestureCallback,
  ): void {
    pictures.showPluginVideo(url ? 'DefaultVideo' : '', { url }, callback, onGesture);
  },
  stopPluginVideo(): void {
    pictures.showPluginVideo('', { url: '' });
  },
  setGestureCB(onGesture?: GestureCallback): void {
    kivo.onNativeGesture = onGesture;
  },

  /** Swipes over a native layer also come this way, with any id. */
  getImageDataCallback(id: number, type: number, more: boolean, ...values: unknown[]): void {
    const isSwipe = type === SWIPE_RIGHT || type === SWIPE_LEFT;
    const callback = requests.get(id);
    if (isSwipe || callback) LOG.d('Plugin', `getImageDataCallback type: ${type}`);
    if (isSwipe) {
      kivo.onNativeGesture?.(type === SWIPE_RIGHT ? 'swiperight' : 'swipeleft');
    } else if (callback) {
      requests.delete(id);
      if (callback(id, type, more, ...values) && more) requests.set(id, callback);
    }
  },
};
