import { push } from './facilities/push.ts';
import { notices } from './facilities/notices.ts';
import { ownLine, screenLock, statusMenu } from './facilities/status.ts';
import { bridge } from './facilities/bridge.ts';
import { callScreen } from './facilities/call-screen.ts';
import { preparedDevice, scanner } from './facilities/deployment.ts';
import { desktopWindows } from './facilities/desktop.ts';
import { desktopOptions } from './facilities/desktop-options.ts';
import { dialler } from './facilities/dialler.ts';
import type { Facility } from './shell.ts';
import { addressBook } from './facilities/address-book.ts';
import { androidVersion } from './facilities/android-version.ts';
import { chatFiles } from './facilities/chat-files.ts';
import { collaboration } from './facilities/collaboration/index.ts';
import { iphone } from './facilities/iphone.ts';
import { nativeLayers } from './facilities/layers.ts';
import { network } from './facilities/network.ts';
import { outsideApps } from './facilities/outside-apps.ts';
import { location } from './facilities/location.ts';
import { mediaDevices } from './facilities/softphone/devices.ts';
import { softphone } from './facilities/softphone/index.ts';
import { systemCalls } from './facilities/system-calls.ts';

/** In the order in which they are installed and shown. */
export const facilities: Facility[] = [
  // First, as it records all calls: the others replace some of its members.
  bridge,
  callScreen,
  nativeLayers,
  collaboration,
  outsideApps,
  androidVersion,
  iphone,
  dialler,
  addressBook,
  desktopOptions,
  desktopWindows,
  scanner,
  preparedDevice,
  chatFiles,
  screenLock,
  statusMenu,
  network,
  ownLine,
  location,
  notices,
  push,
  mediaDevices,
  softphone,
  systemCalls,
];
