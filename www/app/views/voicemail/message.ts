import { templates } from '../../../templates/templates.g.ts';
import { onInterruption } from '../../calls/ui/interruptions.ts';
import { VOICEMAIL, type VoicemailEntry, type VoicemailMessage } from '../../calls/voicemail/index.ts';
import { findMessage } from '../../calls/voicemail/message.ts';
import { VoicemailPlayback } from '../../calls/voicemail/playback.ts';
import { build } from '../../core/build.ts';
import { on, send, type Message, type MessageName } from '../../core/bus.ts';
import { addClass, setClass } from '../../core/dom/elements.ts';
import { handleEvent } from '../../core/dom/events.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc, reportException } from '../../core/namespace.ts';
import { isUnpublished } from '../../core/text/unpublished-numbers.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { onNewDay } from '../../core/view/new-day.ts';
import { ViewUtils } from '../../core/view/view-utils.ts';
import type { JSView } from '../../core/view/view.ts';
import { VoicemailContent } from '../../items/calls/voicemail-content.ts';
import { LineContainer } from '../../items/containers/line/line-container.ts';
import type { PresenceEvent } from '../../items/records.ts';
import { makeContent } from '../../items/registry.ts';
import { PRESENCE } from '../../presence/index.ts';
import { user } from '../../server/user/state.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import { button, buttonTable } from '../../widgets/button.ts';
import { autoDismissToast } from '../../widgets/notices/notices.ts';
import { stdHeader } from '../header/std-header.ts';
import { PageActions } from '../parts/page-actions.ts';
import { RowList } from '../parts/row-list.ts';
import { MessageLoader, type LoadState } from './message-loader.ts';
import { PlayerControls, type MessageFrame } from './player.ts';
import { canSendInEmail, downloadFax, sendInEmail } from './sharing.ts';

interface MessageInit {
  list: readonly VoicemailEntry[];
  index: number;
  /** Whether the message was forwarded inside another one, whose page lies below. */
  child?: boolean;
}

/** Messages after which the user listens to something else. */
const silencers: readonly MessageName[] = ['showInboundCallPage', 'phoneModel', 'pause-voicemail'];

const entryOf = (message: VoicemailMessage): VoicemailEntry => ({
  message,
  contact: CONTACTS.getContactByPhone(message.callerID),
  type: 'VM',
});

/** One voice message to hear, or one fax to download. */
export function viewvoicemailfaxcontainer(view: JSView, { list, index, child = false }: MessageInit): void {
  LOG.d('App', 'User is currently in VoicemailListen view');
  const { message, contact } = list[index]!;
  kivo.logCheckpoint(message.fax ? alt.checkpoint.ViewFax : alt.checkpoint.ViewVoicemail);
  if (!child) send('removePageByType', { view: 'voicemailfaxcontainer' });
  if (!message.fax) send('pause-voicemail');
  const entry = entryOf(structuredClone(message));
  new MessagePage(view, { ...entry, contact: contact ?? entry.contact }, child);
}

class MessagePage {
  private readonly view: JSView;
  private readonly frame: MessageFrame;
  private readonly entry: VoicemailEntry;
  private readonly caller: LineContainer<VoicemailContent>;
  private readonly player: VoicemailPlayback | undefined;
  private readonly loader: MessageLoader;
  /** Disabled until the message has come, or can't be had. */
  private remove: button | undefined;
  /** Disabled until the message has come. */
  private downloadFax: button | undefined;
  private callBack: button | undefined;

  constructor(view: JSView, entry: VoicemailEntry, isForwarded: boolean) {
    const { message } = entry;
    const { Fax, Voicemail, Refresh } = Locale.S;
    this.view = view;
    this.entry = entry;
    const { container } = stdHeader(view, { title: message.fax ? Fax : Voicemail });
    const frame = (this.frame = ViewUtils.initElement(container, templates.voicemailFaxContainer));
    setClass(frame.wrapper, 'fax', Boolean(message.fax));
    this.caller = new LineContainer(new VoicemailContent(entry), { standsIn: 'contactList' });
    this.caller.createUI(frame.contact);
    handleEvent(frame.contact, 'vorlpresence', (event) => this.caller.onVorlPresence(event as PresenceEvent));
    onNewDay(() => this.caller.setInformation(), view.signal);

    this.player = message.fax ? undefined : this.makePlayer();
    this.loader = new MessageLoader(message, this.player, (state, error) => this.showState(state, error));
    new button(Refresh, 'refresh', frame.refresh, () => void this.loader.load());
    this.addButtons(isForwarded);
    this.showCaller();
    this.listForwarded();
    this.offerEmail().catch(reportException);
    view.handleMessage((heard) => this.onMessage(heard));
    onInterruption(() => this.player?.pause(), view.signal);
    this.loader.start();
  }

  private makePlayer(): VoicemailPlayback {
    const player = new VoicemailPlayback({
      onPlayingStateChanged: (isPlaying) => controls.setPlaying(isPlaying),
      onProgress: (fraction) => {
        this.loader.onProgress();
        if (this.loader.state !== 'error') controls.setProgress(fraction);
      },
      onError: (error) => {
        controls.setLength(0);
        this.loader.onError(error);
      },
      onLoaded: () => {
        this.loader.onLoaded();
        controls.setLength(player.duration);
        this.caller.updateContent(this.entry);
      },
    });
    const controls: PlayerControls = new PlayerControls(
      this.frame,
      () => player.togglePlaying(),
      (fraction) => player.setPlaybackPosition(fraction),
    );
    return player;
  }

  private addButtons(isForwarded: boolean): void {
    const { Delete, Download, CallBack } = Locale.S;
    const { contentObject: content } = this.caller;
    const hasSecond = !this.player || !user.account.teamworkMode;
    const table = new buttonTable(Number(!isForwarded) + Number(hasSecond), this.frame.buttons);
    if (!isForwarded) {
      const remove = (this.remove = table.addButton(Delete, 'delete', async () => {
        await content.deleteItem(undefined, () => remove.setBusy(true));
        remove.setBusy(false);
      }));
      addClass(remove.wrapper, 'button-danger');
    }
    if (!hasSecond) return;
    const second: button = this.player
      ? table.addButton(CallBack, 'call', () => this.call())
      : table.addButton(Download, 'download', () => void this.download(second));
    addClass(second.wrapper, 'button-go');
    if (this.player) this.callBack = second;
    else this.downloadFax = second;
  }

  private showCaller(): void {
    const { entry, frame } = this;
    const { callerID } = entry.message;
    entry.contact = CONTACTS.getContactByPhone(callerID) ?? entry.contact;
    this.caller.updateContent(entry);
    const hasNumber = Boolean(callerID) && !isUnpublished(callerID);
    this.callBack?.enable(hasNumber || Boolean(entry.contact && CONTACTS.hasPublishedNumber(entry.contact)));
    if (entry.contact?.login)
      PRESENCE.replacePresence('voicemaillisten', [entry.contact], frame.contact).catch(nullFunc);
  }

  private showState(state: LoadState, error: string): void {
    const { wrapper, msg, spinner, bar } = this.frame;
    for (const name of ['loading', 'error', 'loaded']) setClass(wrapper, name, name === state);
    msg.textContent = error;
    this.frame.error.hidden = state !== 'error';
    spinner.hidden = state !== 'loading';
    bar.hidden = state === 'error' || !this.player;
    this.remove?.enable(state !== 'loading');
    this.downloadFax?.enable(state === 'loaded');
  }

  private listForwarded(): void {
    const { message } = this.entry;
    const { nestedMessage, nestedChooser } = this.frame;
    if (!message.child?.length) return;
    nestedMessage.hidden = false;
    nestedMessage.textContent = Locale.S.ForwardedVoicemail;
    const list = new RowList<VoicemailEntry>(this.view, nestedChooser, {
      label: Locale.S.ForwardedVoicemail,
      keyOf: ({ message }) => message.recordingID,
      makeRow: (entry) => makeContent(entry, 'VM', 'LINE', { standsIn: 'select' }),
      updateRow: (row, entry) => row.updateContent(entry),
      onSelect: (entry) => {
        const msg = { list: [entry], index: 0, child: true };
        send('showSubPage', {
          view: 'voicemailfaxcontainer',
          msg,
          options: { maintainOriginHighlighting: true },
        });
      },
    });
    const show = ({ child = [] }: VoicemailMessage) => list.show(child.map(entryOf));
    show(message);
    on(
      'vmListUpdated',
      ({ msg }) => {
        const changed = msg?.message && findMessage(msg.message.message, message.recordingID);
        if (changed) show(changed);
      },
      this.view.signal,
    );
  }

  private async offerEmail(): Promise<void> {
    if (!(await canSendInEmail())) return;
    const disabled = kivo.app.launchedWithoutServer;
    const fn = () => void this.send().catch(() => autoDismissToast(Locale.S.DownloadFailed));
    new PageActions(this.view, {
      actions: () => [{ label: Locale.S.SendInEmail, icon: 'mail', disabled, fn }],
    }).show();
  }

  /** Sends the message by mail. Android's download can't use the address that the player has used. */
  private async send(): Promise<void> {
    if (this.loader.address && !build.android) return sendInEmail(this.loader.address);
    const url = await VOICEMAIL.getVoicemailUrl(this.entry.message.recordingID);
    await sendInEmail(this.player ? VOICEMAIL.transformVoicemailUrl(url) : url);
  }

  private call(): void {
    this.player?.pause();
    this.caller.contentObject.startCall();
  }

  private async download(pressed: button): Promise<void> {
    pressed.setBusy(true);
    const outcome = await downloadFax(this.loader.address, this.entry.message);
    pressed.setBusy(false);
    this.caller.updateContent(this.entry);
    if (outcome && !this.view.signal.aborted) autoDismissToast(Locale.S[outcome]);
  }

  private tryAgain(): void {
    if (this.loader.state === 'error') void this.loader.load();
  }

  private onMessage(message: Message): void {
    const { view, loader } = this;
    if (silencers.includes(message.name)) return this.player?.pause();
    switch (message.name) {
      case CONTACTS.CHANGE_MESSAGE:
        return void (message.type === CONTACTS.LIST_CHANGED && this.showCaller());
      case 'vmListUpdated':
        if (message.msg?.action !== 'vmDelete') return;
        if (message.msg.recordingId !== this.entry.message.recordingID) return;
        return send('removeSubPage', { view });
      case 'hideVoicemail':
        return setClass(this.frame.player, 'hide-voicemail', message.remove);
      case 'networkStateChanged':
        return message.state === 0 ? undefined : this.tryAgain();
      case 'topOfPageStack':
        return this.tryAgain();
      case 'remove':
        // The page may still be sliding out: nothing more is loaded for it.
        return loader.stop();
      case 'unload':
        loader.stop();
        return send('voicemailFaxContainerClosed');
    }
  }
}
