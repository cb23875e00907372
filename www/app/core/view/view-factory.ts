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

/** The fields of a page's record by which two pages are told apart. */
export interface PageRecord {
  /** Set for pages that belong to a dialog. */
  type?: string | number;
  /** The record itself, if it came inside a message. */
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
  /** The item that an editor changes; undefined while it makes a new one. */
  item?: { id?: unknown };
  schedule?: { id?: unknown };
  locObj?: { id?: unknown };
  /** For a voicemail's page: all voicemails, and the position of the one that is shown. */
  list?: readonly { message?: { callerID?: unknown; recordingID?: unknown } }[];
  index?: number;
  /** Gets the page's answer. */
  defer?: unknown;
}

/** A request for a page. Its record is in `msg`, or beside `view`. */
export interface PageRequest extends PageRecord {
  view?: string;
}

/** The fields of a page on a stack that are compared with a request. */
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

/** Pages with a class of their own. All others are drawn by a screen function. */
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

  /**
   * Whether the page already shows what is asked for. It is then brought to the top instead of opening a second
   * one.
   */
  messageMatchesPage(request: PageRequest | null | undefined, page: StackedPage | null | undefined): boolean {
    if (!request || !page) return false;
    const shown = page.subView?.name;
    if (request.view && shown && request.view !== shown) return false;
    const matches = matchers.get(request.view ?? '');
    return Boolean(matches?.(request.msg ?? request, page.msg ?? {}));
  },
};

type Matcher = (asked: PageRecord, shown: PageRecord) => boolean;

/** For pages of which there can be only one. */
const always: Matcher = () => true;
const sameChannel: Matcher = (asked, shown) => same(asked.channelid, shown.channelid);
/** Two editors without an item are the same one: "New" was pressed twice. */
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
  // Each request expects an answer of its own.
  [SubViewName.SelectContacts, (asked, shown) => asked.defer === shown.defer],
]);

/** Whether the two are equal. Missing values never are. */
function same(asked: unknown, shown: unknown): boolean {
  return asked !== undefined && asked !== null && asked === shown;
}
