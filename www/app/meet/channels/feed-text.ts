import { Locale, type TextKey } from '../../core/locale.ts';
import { format } from '../../core/namespace.ts';
import { asList, asText, asTime } from '../../core/utils/records.ts';
import { dateString } from '../../core/text/times.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import type { Binder, ChannelRecord, FeedPart } from './record.ts';

interface Activity {
  /** The actor's name. */
  who: string;
  actor: FeedPart;
  object: FeedPart;
  target: FeedPart;
  binder: Binder;
}

const say = (key: TextKey, ...values: unknown[]) =>
  format(Locale.S[key], ...values.map((value) => value ?? ''));

/** By page type: the texts for a new comment, and for a new page. */
const pageTexts = new Map<unknown, [TextKey, TextKey]>([
  ['PAGE_TYPE_URL', ['DavavaPageLinkComment', 'DavavaPageLinkAdded']],
  ['PAGE_TYPE_IMAGE', ['DavavaPageImageComment', 'DavavaPageImageAdded']],
  ['PAGE_TYPE_WEB', ['DavavaPageNoteComment', 'DavavaPageNoteAdded']],
  ['PAGE_TYPE_WHITEBOARD', ['DavavaPageWhiteboardComment', 'DavavaPageWhiteboardAdded']],
]);

const textsOf = ({ type }: FeedPart): [TextKey, TextKey] =>
  pageTexts.get(type) ?? ['DavavaPageComment', 'DavavaPageAdded'];

const isTodo = ({ objectType }: FeedPart) => objectType === 'todo';
const isPage = ({ objectType }: FeedPart) => objectType === 'page';

const verbs: Record<string, (activity: Activity) => string> = {
  post({ who, object, target }) {
    const { objectType, content = '', content_text: text } = object;
    if (isTodo(target)) {
      if (objectType === 'comment') return say('DavavaTodoComment', who, target.displayName, text);
      const date = new Date(asTime(content));
      return objectType === 'duedate'
        ? say('DavavaTodoDueDate', who, dateString(date), target.displayName)
        : '';
    }
    if (isPage(target)) return say(textsOf(target)[0], who, text);
    return !text && String(content).includes('audio')
      ? say('DavavaVoiceMessage', who)
      : `${who}: ${text ?? ''}`;
  },
  create({ who, object }) {
    if (isTodo(object)) return say('DavavaTodoAdded', who, object.displayName);
    return say(isPage(object) ? textsOf(object)[1] : 'DavavaUserCreatedChannel', who);
  },
  add({ who, actor, target, binder }) {
    if (isTodo(target)) return say('DavavaTodoAttach', who, target.displayName);
    const isMember = binder.users.some(({ user }) => user.id === asText(actor.id));
    return say(isMember ? 'DavavaUserJoinedChannel' : 'DavavaUserLeftTheChannel', who);
  },
  invite: ({ who, object }) =>
    who + Locale.S.DavavaStatusInvitePt1 + invitees(object) + Locale.S.DavavaStatusInvitePt2,
  update({ who, object, binder }) {
    if (object.objectType === 'binder') return say('DavavaUserRenamedChannel', who, binder.name);
    if (isTodo(object)) return say('DavavaTodoRename', who, object.displayName);
    return isPage(object) ? say('DavavaPageUpdate', who) : '';
  },
  remove: ({ who, object }) =>
    who + Locale.S.DavavaStatusRemovePt1 + nameOf(object) + Locale.S.DavavaStatusRemovePt2,
  cancel: ({ who, object }) => say('DavavaInviteCancelled', who, nameOf(object)),
  give: ({ who, object, target }) =>
    say('DavavaTodoAssign', who, target.displayName, firstNameOf(object) || Locale.S.UnknownContact),
  due: ({ object }) => say('DavavaTodoDue', object.displayName),
  upload: ({ who }) => say('DavavaPageUpload', who),
  tag({ who, object, target }) {
    if (object.objectType !== 'annotation' || !isPage(target)) return '';
    return say(
      target.type === 'PAGE_TYPE_WHITEBOARD' ? 'DavavaPageWhiteboardAnnotated' : 'DavavaPageAnnotated',
      who,
    );
  },
  delete: ({ who, object }) =>
    say(isTodo(object) ? 'DavavaTodoDelete' : 'DavavaDelete', who, object.displayName),
  complete: ({ who, object }) =>
    say(isTodo(object) ? 'DavavaTodoComplete' : 'DavavaComplete', who, object.displayName),
};

/** The last activity as a sentence. Undefined if there is none, empty if its kind has no text. */
export function parseLastFeed({ binder }: ChannelRecord): string | undefined {
  const feed = binder.last_feed;
  if (!feed) return undefined;
  const { verb = '' } = feed;
  if (!Object.hasOwn(verbs, verb)) return '';
  const actor = feed.actor ?? {};
  return verbs[verb]!({
    who: nameOf(actor),
    actor,
    object: feed.object ?? {},
    target: feed.target ?? {},
    binder,
  });
}

function firstNameOf({ unique_id: address }: FeedPart): string | undefined {
  return typeof address === 'string' ? CONTACTS.getContactByPrimaryEmail(address)?.firstName : undefined;
}

function nameOf(person: FeedPart): string {
  return firstNameOf(person) || person.displayName || person.unique_id || Locale.S.UnknownContact;
}

function invitees(object: FeedPart): string {
  const inviteeOf = (person?: FeedPart) => (person?.unique_id ? nameOf(person) : 'USER');
  if (object.objectType === 'person') return inviteeOf(object);
  if (object.objectType !== 'collection') return '';
  const names = asList(object.items).map(inviteeOf);
  const last = names.pop() ?? '';
  return names.length > 0 ? names.join(', ') + Locale.S.DavavaStatusInviteAnd + last : last;
}
