import { CHATMODEL } from '../../../chat/index.ts';
import { Messenger } from '../../../core/bus.ts';
import { ce } from '../../../core/dom/elements.ts';
import { kivo } from '../../../core/kivo.ts';
import { reportException } from '../../../core/namespace.ts';
import type { JSView } from '../../../core/view/view.ts';
import { stdHeader } from '../../header/std-header.ts';
import { fromJson } from '../../../core/utils/records.ts';

type Texts = Partial<Record<string, string>>;

interface Campaign {
  id: unknown;
  /** `strings` is JSON: the texts by language, or by language, "." and region. */
  props: Texts;
}

const [SHOWN, CLOSED] = [1, 2];

/** Where a campaign may lead. */
const pages = [
  'notifications',
  'phonekeypad',
  'phonevoicemail',
  'phonecallhistory',
  'chat',
  'contacts',
  'manageStatus',
  'locations',
  'schedules',
  'ringgroup',
  'settings',
  'davavahome',
] as const;

/** A message of the maker's. Its page runs in a sandboxed frame, which can only send messages to this listener. */
export function viewcampaign(view: JSView, { campaign: { id, props } }: { campaign: Campaign }): void {
  kivo.logNotifyCampaigns(id, SHOWN);
  const locale = textsOf(props.strings);
  const { title = '', archiveMessage, systemMessageUser } = { ...props, ...locale };
  if (archiveMessage && systemMessageUser) {
    CHATMODEL.manuallyAddMessage(systemMessageUser, archiveMessage).catch(reportException);
  }

  const frame = ce('iframe', 'vfluid-outer generic-iframe');
  frame.setAttribute('sandbox', 'allow-scripts');
  // As `srcdoc`, the document would be under the app's content policy, and none of its scripts would run.
  Object.assign(frame, { title, src: 'html/controls/campaign.html' });
  const post = (message: object) => frame.contentWindow?.postMessage(message, '*');
  frame.addEventListener('load', () => post({ document: props.templateHTML ?? '' }), { once: true });
  stdHeader(view, { title }).container.append(frame);

  const onMessage = ({ source, data }: MessageEvent) => {
    const { wvname, msg } = Object(source === frame.contentWindow && fromJson(data));
    if (wvname !== 'campaign') return;
    if (msg === 'back') kivo.app.onBack();
    else if (msg === 'init') post({ message: 'setLocale', locale });
    const page = pages.find((name) => name === msg);
    if (page) Messenger.postBroadcastMessage({ name: 'showSubPage', view: page });
  };
  window.addEventListener('message', onMessage, { signal: view.signal });
  view.signal.addEventListener('abort', () => kivo.logNotifyCampaigns(id, CLOSED));
}

function textsOf(strings: unknown): Texts {
  const { LL, LO } = kivo.platformData ?? {};
  const all: Record<string, unknown> = Object(fromJson(strings));
  const language = Object.keys(all).findLast((key) => key === LL || key === `${LL}.${LO}`) ?? 'en';
  return { ...Object(all[language]) };
}
