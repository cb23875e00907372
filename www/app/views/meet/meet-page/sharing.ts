import { build } from '../../../core/build.ts';
import { post } from '../../../core/bus.ts';
import { ce, setClass } from '../../../core/dom/elements.ts';
import { handleClick, handleEvent } from '../../../core/dom/events.ts';
import { addSpinner } from '../../../core/dom/spinners.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { nullFunc } from '../../../core/namespace.ts';
import { IS_DESKTOP_CLIENT } from '../../../core/platform.ts';
import { PROTOCOLCHECK } from '../../../core/bridge/protocol-check.ts';
import { fromJson } from '../../../core/utils/records.ts';
import { isMinServer } from '../../../server/settings/versions/compare.ts';
import { MEET_MODEL } from '../../../meet/channel-meets/index.ts';
import { joinAnswerOf, TAG, type MeetRecord } from '../../../meet/meets/record.ts';
import { webAddressOf } from '../../../meet/meets/web-address.ts';
import { COMMS } from '../../../server/http/index.ts';
import { zamServer } from '../../../server/settings/account.ts';
import type { MeetLayout } from './layout.ts';
import { processIdIn, segmentOf, shareQuery } from './share-address.ts';

/** The stage: the conference's own page in a frame, and the hand-over to the sharing app. */
export class MeetSharing {
  isReady = false;
  private readonly parts: MeetLayout['frame'];
  private readonly onChange: () => void;
  private meet: MeetRecord | undefined;
  private frame: HTMLIFrameElement | undefined;
  /** Ends the load that is under way. The newest one counts. */
  private loading: AbortController | undefined;
  private processId = '';
  private port: string | undefined;
  /** Whether the sharing app has to be told to stop, as on macOS. */
  private mustStopApp = false;

  constructor(parts: MeetLayout['frame'], onChange: () => void, signal: AbortSignal) {
    this.parts = parts;
    this.onChange = onChange;
    parts.restart.ariaLabel = Locale.S.RestartSharing;
    parts.restart.title = Locale.S.RestartSharing;
    handleClick(parts.restart, () => void this.restart());
    addSpinner(parts.frame, true);
    if (IS_DESKTOP_CLIENT) window.addEventListener('message', (event) => this.hear(event), { signal });
  }

  open(meet: MeetRecord): void {
    this.meet = meet;
    this.showStatus();
    void this.load(meet);
  }

  close(): void {
    this.meet = undefined;
    this.empty();
    if (this.mustStopApp) kivo.externalUrl('pellicapp://?stop');
    this.mustStopApp = false;
  }

  showStatus(): void {
    setClass(this.parts.meetShare, 'sharing-active', this.meet?._zebDetailsResp?.issharingon);
  }

  share(): void {
    const { frame, meet, port, processId } = this;
    if (!frame || !meet) return;
    const query = shareQuery({
      address: frame.src,
      port,
      accessCode: meet.participantId ?? '',
      server: zamServer(),
      processId,
    });
    if (build.browser) return PROTOCOLCHECK.protocolCheck(`pellicapp://${query}`);
    this.mustStopApp = Boolean(build.osx);
    kivo.externalUrl(`pellicapp://${build.osx ? '' : 'open'}${query}`);
  }

  private await(isAwaited: boolean): void {
    setClass(this.parts.meetShare, 'refreshing', isAwaited);
  }

  private empty(): void {
    this.await(false);
    this.loading?.abort();
    this.frame?.remove();
    this.frame = undefined;
    this.isReady = false;
    this.processId = '';
    this.onChange();
  }

  private async restart(): Promise<void> {
    const { meet } = this;
    if (!meet) return;
    this.empty();
    this.await(true);
    // The model tells of a failure. The last address may still do.
    await MEET_MODEL.rejoinMeet(meet.meetId).catch(nullFunc);
    if (this.meet === meet) await this.load(meet);
  }

  private async load(meet: MeetRecord): Promise<void> {
    this.empty();
    const { signal } = (this.loading = new AbortController());
    const address = webAddressOf(joinAnswerOf(meet));
    if (!address) return LOG.w(TAG, `The meet ${meet.meetId} has no usable web address`);
    this.await(true);
    const processId = IS_DESKTOP_CLIENT && isMinServer('8.1.') ? await askForProcess(address, signal) : '';
    if (signal.aborted) return;
    if (processId === undefined) {
      this.await(false);
      return LOG.w(TAG, 'The server has started no sharing process');
    }

    this.processId = processId;
    this.frame = Object.assign(ce('iframe'), {
      title: Locale.S.Sharing,
      allow: 'microphone; display-capture',
      src: processId ? `${address}&pellicPID=${encodeURIComponent(processId)}` : address,
    });
    handleEvent(this.frame, 'load', () => this.await(false));
    this.parts.frame.append(this.frame);
    this.isReady = true;
    this.onChange();
  }

  private hear({ data, source, origin }: MessageEvent): void {
    if (data?.message === 'chatStarted' && origin === location.origin) {
      return post('davavaChatStarted');
    }
    if (!this.frame || source !== this.frame.contentWindow || typeof data !== 'string') return;
    const said = fromJson(data);
    if (said === undefined) return LOG.i(TAG, 'The sharing frame has sent a text that is no JSON');
    const { pid, port } = Object(said);
    if (String(pid) !== new URL(this.frame.src).searchParams.get('pid')) LOG.i(TAG, 'not my frame');
    if (/^\d*$/.test(port)) this.port ??= String(port);
  }
}

/**
 * The id of a new process at the server. Empty where the server can't be asked, as the page works without; undefined
 * where it has failed.
 */
async function askForProcess(address: string, signal: AbortSignal): Promise<string | undefined> {
  const url = COMMS.makeUrl(`/qepuser/cgi-bin/${segmentOf(address)}/registeredList.cgi?reqNum=12`);
  try {
    const answer = await fetch(url, { credentials: 'omit', cache: 'no-store', signal });
    return answer.status === 200 ? processIdIn(await answer.text()) : '';
  } catch {
    return '';
  }
}
