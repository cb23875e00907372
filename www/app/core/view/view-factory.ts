import { JSView, View } from './view.ts';

/** The pages that are pushed as sub-pages. */
export const SubViewName = {
  Voicemail: 'voicemailfaxcontainer',
  Contact: 'contactedit',
  SelectContacts: 'selectContacts',
  Chat: 'newChat',
  FerrunChat: 'FerrunChat',
  DavavaChannel: 'davavajssdk',
  DavavaChannelNative: 'davavanativeui',
  DavavaCreateCategory: 'davavaCreateCategory',
  DavavaCreateChannel: 'davavaCreateChannel',
  CreateGroup: 'createGroup',
  Group: 'groupedit',
  Campaign: 'campaign',
} as const;

/** What a page is made with, as far as others than the page read it: by these fields two pages are told apart. */
export interface PageRecord {
  /** The page belongs to a dialog. */
  type?: string | number;
  /** The record proper, where it came wrapped in a message. */
  msg?: object | null | undefined;
  payload?: unknown;
  contact?: { id?: string } | null;
  call?: { type?: unknown; id?: unknown } | null;
  group?: { id?: unknown } | null;
  channel?: unknown;
  conversation?: { id: string; isFerrun?: boolean } | null;
  chatConvId?: string | number | null;
  chatCorrId?: number | null;
  channelid?: string;
  streamId?: string;
  /** What an editor changes; none while it makes a new one. */
  item?: { id?: unknown };
  schedule?: { id?: unknown };
  locObj?: { id?: unknown };
  /** Voicemails, and the place of the one that is shown. */
  list?: readonly { message?: { callerID?: unknown; recordingID?: unknown } }[];
  index?: number;
  /** Takes the page's answer. */
  defer?: unknown;
}

/** A page asked for: its record stands in `msg`, or beside `view`. */
export interface PageRequest extends PageRecord {
  view?: string;
}

/** A page on a page stack, as far as matching reads it. */
interface StackedPage {
  subView?: View | null;
  msg?: object | null;
}

type MakeView = (
  initMsg: object | undefined,
  container: HTMLElement,
  parent: View | undefined,
  tag: string | undefined,
) => View;

/** Pages with a class of their own; a screen function draws any other. */
const classes = new Map<string, MakeView>();

export const ViewFactory = {
  registerClass(name: string, make: MakeView): void {
    classes.set(name, make);
  },

  createView(
    name: string,
    initMsg: object | undefined,
    container: HTMLElement,
    parent?: View,
    tag?: string,
  ): View {
    if (!parent && name !== 'main' && name !== 'selfDeployment') {
      const page = name === 'settings' ? 'ViewSetting' : `JSView ${name}`;
      throw new Error(`JSViewParrentMissingException: ${page} requires a parent View!`);
    }
    const make = classes.get(name);
    return make ? make(initMsg, container, parent, tag) : new JSView(name, initMsg, container, parent, tag);
  },

  /** Whether the page already shows what is asked for, so that it comes to the top instead of a second one. */
  messageMatchesPage(request: PageRequest | null | undefined, page: StackedPage | null | undefined): boolean {
    if (!request || !page) return false;
    const shown = page.subView?.name;
    if (request.view && shown && request.view !== shown) return false;
    const matches = matchers.get(request.view ?? '');
    return Boolean(matches?.(request.msg ?? request, page.msg ?? {}));
  },
};

type Matcher = (asked: PageRecord, shown: PageRecord) => boolean;

/** There is one such page at a time. */
const always: Matcher = () => true;
const sameChannel: Matcher = (asked, shown) => same(asked.channelid, shown.channelid);
/** A second press of "New" asks for the same empty editor. */
const sameEdited =
  (field: 'item' | 'schedule' | 'locObj'): Matcher =>
  (asked, shown) =>
    asked[field]?.id === shown[field]?.id;

const matchers = new Map<string, Matcher>([
  [
    SubViewName.Voicemail,
    (asked, shown) => {
      const [a, b] = [asked, shown].map(({ list, index = -1 }) => list?.[index]?.message);
      return same(a?.callerID, b?.callerID) && same(a?.recordingID, b?.recordingID);
    },
  ],
  [
    SubViewName.Contact,
    (asked, shown) =>
      same(asked.contact?.id, shown.contact?.id) ||
      (same(asked.call?.type, shown.call?.type) && same(asked.call?.id, shown.call?.id)),
  ],
  [SubViewName.Group, (asked, shown) => same(asked.group?.id, shown.group?.id)],
  [
    SubViewName.Chat,
    (asked, shown) => {
      const key = [asked, shown].every((chat) => Number.isInteger(chat.chatConvId))
        ? 'chatConvId'
        : 'chatCorrId';
      return Number.isInteger(asked[key]) && asked[key] === shown[key];
    },
  ],
  [SubViewName.FerrunChat, (asked, shown) => same(asked.chatConvId, shown.chatConvId)],
  [SubViewName.DavavaChannel, sameChannel],
  [SubViewName.DavavaChannelNative, sameChannel],
  [SubViewName.Campaign, always],
  [SubViewName.DavavaCreateCategory, always],
  [SubViewName.DavavaCreateChannel, always],
  [SubViewName.CreateGroup, always],
  ['createstatus', sameEdited('item')],
  ['newSchedule', sameEdited('schedule')],
  ['createOrEditLocation', sameEdited('locObj')],
  ['locations', always],
  ['createFerrunStream', (asked, shown) => asked.streamId === shown.streamId],
  // Whoever asks gets an answer of their own.
  [SubViewName.SelectContacts, (asked, shown) => asked.defer === shown.defer],
]);

/** Two absent values are not the same thing. */
function same(asked: unknown, shown: unknown): boolean {
  return asked !== undefined && asked !== null && asked === shown;
}
