import { stdHeader } from '../header/std-header.ts';
import '../../../styles/app.css';
import { en } from '../../../lang/en.ts';
import { installBrowserHost } from '../../../host/index.ts';
import { App } from '../../application/app.ts';
import { onSize } from '../../core/view/layout.ts';
import { Messenger, type Message } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { ViewUtils } from '../../core/view/view-utils.ts';
import { setScreens, type JSView } from '../../core/view/view.ts';
import { screens } from '../../application/screens.ts';
import { setUp } from '../../setup.ts';
import { MainView } from './main-view.ts';

/** What views and the bus have told, in order. */
export const heard: string[] = [];

const lifeOfPages = ['load', 'add', 'topOfPageStack', 'remove', 'unload'];
const answers = ['showPageComplete', 'showSubPageComplete', 'clearPageStack'];

/** A page that notes its life under its title. */
function viewprobe(view: JSView, { title = '', fails }: { title?: string; fails?: boolean }): void {
  if (fails) throw new Error('no data');
  stdHeader(view, { title });
  view.handleMessage(({ name }) => {
    if (lifeOfPages.includes(name)) heard.push(`${title}:${name}`);
  });
}

/** Call this before a file's tests: sets the app up without a login. */
export async function prepareFrame(): Promise<void> {
  installBrowserHost();
  setUp();
  while (!ViewUtils.mainDiv) await moments();
  Object.assign(Locale, en);
  Object.assign(kivo, { log() {} });
  Object.assign(globalThis, { viewprobe, viewstatuses: viewprobe });
  setScreens({ ...screens, viewinboundCall: viewprobe, viewnotifications() {} });
  Messenger.addAppMessageListener({
    onMessage: ({ name }) => void (answers.includes(name) && heard.push(name)),
  });
}

/** The main view in a window of the width, with its first page. */
export async function openFrame(width = 800): Promise<MainView> {
  App.firstViewShown = undefined;
  App._canHandleShowRequests = false;
  kivo.app.pages = {};
  onSize(width, 600);
  const view = new MainView({}, ViewUtils.mainDiv!);
  App._mainView = view;
  await moments(3);
  heard.length = 0;
  return view;
}

export const send = (message: Message) => Messenger.sendBroadcastMessage(message);

/** Asks for a page that notes its life. */
export function push(title: string, more: object = {}): void {
  send({ name: 'showSubPage', view: 'probe', msg: { title }, ...more } as unknown as Message);
}

/** Waits until what was posted has been heard. */
export async function moments(count = 1): Promise<void> {
  for (let moment = 0; moment < count; moment++) await new Promise((resolve) => setTimeout(resolve, 5));
}
