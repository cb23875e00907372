import type { QdProgress, QdToolbar, Quendar } from '../app/core/bridge/shell.ts';
import { describeBrowser, deviceId } from './device.ts';
import { dialogs } from './dialogs.ts';
import { download } from './downloads.ts';
import { idle } from './idle.ts';
import { lifecycle } from './lifecycle.ts';
import { getNetworkStatus } from './network.ts';
import { outside } from './outside.ts';
import { answer, page } from './page.ts';
import { takePhoto } from './photo.ts';
import { sounds } from './sounds.ts';
import { start } from './start.ts';
import { textFiles } from './text-files.ts';
import { disableSleep } from './wake-lock.ts';

/** The answer type of a picture that can't be had. */
const PICTURE_ERROR = 2;
const refusePicture = (id: number) => answer(() => page.kivo.getImageDataCallback(id, PICTURE_ERROR, false));

export const quendar: Quendar = {
  ...start,
  ...lifecycle,
  ...textFiles,
  ...outside,
  ...sounds,
  ...dialogs,
  takePhoto,
  download,
  disableSleep,
  getNetworkStatus,

  getPlatformData: () =>
    answer(() => page.kivo.platformDataCallback({ UI: deviceId(), ...describeBrowser(navigator) })),
  log: (text) => console.log(text),

  // Native views and dialogs that the app has no use for here: who asks all the same hears that it failed.
  getImageData: refusePicture,
  showNativeVideo: refusePicture,
  sizeVideoView: refusePicture,
  pickDate: () => answer(() => page.kivo.onDateCancelled?.()),
  launchFileViewer: () => answer(() => page.kivo.onFileViewFailed?.('No viewer')),

  ...idle(false, 'softKeyboardShowing'),
  ...idle('', 'getStore'),
  ...idle(
    undefined,
    'actionSheet',
    'allowDirections',
    'clearCaches',
    'closeRemote',
    'disableBackButton',
    'flipRemoteView',
    'flipView',
    'hideBars',
    'hideSoftKeyboard',
    'internetSettings',
    'makeUITransparent',
    'pluginUiControl',
    'post',
    'registerPush',
    'removeSplash',
    'Return',
    'returnToPhone',
    'sendRemote',
    'sendToBackground',
    'setBackButton',
    'setIdleTimer',
    'setPushFeature',
    'setSoftKeyboardResizeMode',
    'setStore',
    'setUiResponseMap',
    'setWindowState',
    'showBars',
    'unregisterPush',
    'updateNavBar',
    'videoProgress',
  ),
};

/** The page has bars and progress of its own. */
export const toolbar: QdToolbar = idle(
  undefined,
  'addItem',
  'beginUpdate',
  'endUpdate',
  'setMenu',
  'setSelected',
);
export const progress: QdProgress = idle(undefined, 'dismiss', 'show', 'update');
