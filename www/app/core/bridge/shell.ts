/**
 * The host shell's side of the bridge. Requests are synchronous calls with positional arguments; the answer,
 * when there is one, comes later as a call of a member of `kivo`. Records travel as JSON text.
 */
export interface Quendar {
  onModelLoaded(): void;
  onStart(): void;
  onResize(): void;
  /** Answered by `kivo.platformDataCallback`. */
  getPlatformData(): void;
  /** Answered by `kivo.cbNetworkStatus`. */
  getNetworkStatus(): void;
  allowDirections(portrait: boolean, landscape: boolean): void;
  removeSplash(unused: string): void;
  hideBars(letters: string): void;
  showBars(letters: string): void;
  setWindowState(a: unknown, b: unknown, c: unknown): void;
  disableSleep(on: number | boolean): void;
  sendToBackground(): void;
  returnToPhone(): void;
  /** "loadapp" loads the app again; a reason may follow behind a colon. */
  nativeFunc(command: string): void;
  externalUrl(url: string): void;
  /** A desktop host returns whether it has worked. */
  sendEmail(to: string, subject: string | null, body: string | null, attachment: string | null): unknown;
  clearCaches(cookies: true | ''): void;
  setPushFeature(on: boolean): void;
  registerPush(a: unknown, b: unknown): void;
  unregisterPush(): void;
  log(text: string): void;
  /** Takes the return value of `kivo._onHardwareSearch`. */
  Return(value: boolean): void;

  softKeyboardShowing(): boolean;
  setSoftKeyboardResizeMode(mode: number): void;
  hideSoftKeyboard(): void;

  /** Answered by `kivo.getTextCallback`. */
  getText(name: string, area: string): void;
  /** Answered by `kivo.setTextCallback`. */
  setText(name: string, text: string, area: string): void;
  /** Answered by `kivo.onFilesDeleted`. */
  deleteFile(name: string, area: string): void;

  /** Source "c" is the camera, "p" the library; the size is in pixels. Answered by `kivo.photoCallback`. */
  takePhoto(source: string, size: number, flag: 'true' | 'false'): void;
  /** Answered by `kivo.fileDownloadCallback`. The id of a running download with empty texts cancels it. */
  download(
    id: number,
    url: string,
    directory: string,
    name: string,
    a: unknown,
    b: unknown,
    c: unknown,
    usePublicStorage?: boolean,
  ): void;
  /** Answered by `kivo.getImageDataCallback`. */
  getImageData(
    id: number,
    a: unknown,
    b: unknown,
    video: boolean,
    d: unknown,
    unusedA: string,
    unusedB: string,
  ): void;
  videoProgress(a: unknown, b: unknown): void;
  /** Answered by `kivo.getImageDataCallback`. */
  showNativeVideo(id: number, kind: string, options: string): void;
  /** Answered by `kivo.getImageDataCallback`. */
  sizeVideoView(id: number, a: number, x: number, y: number, z: number): void;

  /** The volume goes from 0 to 100. */
  playSound(id: number, file: string, type: string, volume: number, loop: boolean, output: number): void;
  stopSound(id: number): void;

  /** Operation 0 adds a native layer, 1 removes, 2 resizes, 3 shows or hides it. Sizes are fractions. */
  pluginUiControl(
    operation: 0 | 1 | 2 | 3,
    plugin: string,
    layer: string,
    xOrShown: number,
    y: number,
    width: number,
    height: number,
    z: number,
  ): void;
  makeUITransparent(transparent: 0 | 1, red: number, green: number, blue: number, alpha: number): void;
  setUiResponseMap(areas: string): void;

  openRemote(
    id: string,
    url: string,
    onEnd: unknown,
    kind: number,
    x: number,
    y: number,
    width: number,
    height: number,
  ): void;
  closeRemote(id: string): void;
  sendRemote(id: string, message: string): void;

  /** The three dialogs are answered by `kivo.alertCallbackFunc`. */
  multiAlert(title: string, text: string, first: string, second: string, third: string): void;
  timedAlert(title: string, text: string, timeout: number): void;
  nativeAlert(title: string, text: string): void;
  /** Answered by `kivo.onActionSheetChoice`. */
  actionSheet(titleAndLabels: string[]): void;
  /** Answered by `kivo.onDatePicked` or `kivo.onDateCancelled`. */
  pickDate(initial: number, earliest: number, latest: number): unknown;
  /** Calls `kivo.onFileViewFailed` if it doesn't work. */
  launchFileViewer(file: string, type: string): void;
  /** Calls `kivo.idleCallback` and `kivo.wakeCallback`. */
  setIdleTimer(seconds: number, unused: 0, idle: string | null, wake: string | null, extra: string): void;
  updateNavBar(
    tint: unknown,
    leftText: unknown,
    title: unknown,
    right: string,
    rightKind: 0 | 1 | 2 | 3,
    selected: number,
    leftFunc: string | null,
    rightFunc: string | null,
    centreImage: string,
    gradient: string,
  ): void;
  setBackButton(text: string): void;
  disableBackButton(flag: unknown): void;

  flipView(a: unknown, b: unknown, c: unknown): void;
  flipRemoteView(a: unknown, b: unknown, c: unknown): void;
  post(destination: string, message: string, parameter: string): void;
  setStore(text: string): void;
  getStore(): string;
  internetSettings(value: unknown): void;
}

/** The native tool bar. */
export interface QdToolbar {
  beginUpdate(): void;
  addItem(text: string, image: string, badge: string | number): void;
  setMenu(isMenu: boolean): void;
  endUpdate(tint: unknown, style: number): void;
  setSelected(index: number): void;
}

/** The native progress dialog. */
export interface QdProgress {
  /** `cancel` is the button's text, "true" for the shell's own, or empty for none. */
  show(title: string, progress: number, cancel: string): void;
  update(a: unknown, b: unknown, c: unknown): void;
  dismiss(): void;
}

/**
 * The native multipart upload, one at a time. A part's header is its complete header lines. Every upload
 * ends in `kivo.sendFiles.callback`, a cancelled one with false; `kivo.sendFiles.progress` tells how far it is.
 */
export interface QdSendFiles {
  start(url: string): void;
  addText(header: string, value: string): void;
  addFile(header: string, file: string): void;
  addBase64(header: string, data: string): void;
  addAsset(header: string, asset: string): void;
  /** A name given twice sends two headers. */
  setHeader(name: string, value: string): void;
  send(): void;
  sendRaw(a: unknown, b: unknown, c: unknown): void;
  cancel(): void;
}

/** What the shell tells about the device. */
export interface PlatformData {
  /** The device's unique id. */
  UI?: string;
  /** Language code, and region when there is one. */
  LL?: string;
  LO?: string;
  /** The operating system's major version. */
  OJ?: number;
  /** The hardware model. */
  HM?: string;
  /** The shell's own version. */
  version?: number;
  /** The following fields come only from the browser's host. 4 is Windows, 5 macOS. */
  OS?: number;
  BF?: string;
  majVer?: number;
  ver?: string;
}

/** Looked up at each call: either a host brings the shell, or the app installs the browser's own later. */
const host = globalThis as unknown as {
  Quendar: Quendar;
  QdToolbar: QdToolbar;
  QdProgress: QdProgress;
  QdSendFiles: QdSendFiles;
  pelorin?: unknown;
};

export const quendar = (): Quendar => host.Quendar;
export const qdToolbar = (): QdToolbar => host.QdToolbar;
export const qdProgress = (): QdProgress => host.QdProgress;
export const qdSendFiles = (): QdSendFiles => host.QdSendFiles;

/** The desktop host has no soft keyboard, splash screen or orientation, and keeps files in the page. */
export const isDesktopHost = (): boolean => Boolean(host.pelorin);

type ArgumentCounts<Shell, Name extends keyof Shell> = {
  [K in Name]: Shell[K] extends (...values: infer Values) => unknown ? Values['length'] : never;
};

/**
 * Operations that hand their arguments on as they are. Native methods are found by their number of
 * arguments, and a caller such as an event brings more than it should: hence the counts.
 */
export function forward<Shell, Name extends keyof Shell>(
  shell: () => Shell,
  counts: ArgumentCounts<Shell, Name>,
): Pick<Shell, Name> {
  const operations = Object.entries<number>(counts).map(([name, length]) => [
    name,
    (...values: unknown[]) => {
      const target = shell() as Record<string, (...values: unknown[]) => unknown>;
      return target[name]!(...Array.from({ length }, (_, index) => values[index]));
    },
  ]);
  return Object.fromEntries(operations) as Pick<Shell, Name>;
}
