import { secureAddress, shownAddress } from '../../calls/voicemail/address.ts';
import { PlaybackError, VoicemailLoadError } from '../../calls/voicemail/errors.ts';
import { VOICEMAIL, type VoicemailMessage } from '../../calls/voicemail/index.ts';
import type { VoicemailPlayback } from '../../calls/voicemail/playback.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale, type TextKey } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { format, nullFunc } from '../../core/namespace.ts';
import { holdoff } from '../../core/utils/holdoff.ts';

/** In ms: the delay before a message is loaded, so that walking through the list doesn't load and play each one. */
const DELAY = 500;
/** In ms: how long nothing may come. A long message takes minutes on a slow line. */
const PATIENCE = 20_000;

export type LoadState = 'loading' | 'error' | 'loaded';

/** What the user reads, by the codes of `PlaybackError`. */
const failures: readonly TextKey[] = [
  'VoicemailNotFound',
  'VoicemailInvalid',
  'VoicemailInvalid',
  'VoicemailInvalid',
  'VoicemailLoadFailed',
  'VoicemailNotFound',
  'VoicemailInvalid',
  'NoSpeaker',
];

/** Gets a message's address and, for a voice message, has the player fetch it. */
export class MessageLoader {
  state: LoadState = 'loading';
  address = '';
  private readonly message: VoicemailMessage;
  private readonly player: VoicemailPlayback | undefined;
  private readonly show: (state: LoadState, error: string) => void;
  private readonly delayed = new holdoff(() => void this.load());
  private readonly patience = new holdoff(() => this.fail(Locale.S.VoicemailLoadFailed));
  /** Counts the attempts: only the newest one's answer counts. */
  private attempts = 0;

  constructor(
    message: VoicemailMessage,
    player: VoicemailPlayback | undefined,
    show: (state: LoadState, error: string) => void,
  ) {
    this.message = message;
    this.player = player;
    this.show = show;
  }

  start(): void {
    this.change('loading');
    this.delayed.delay(DELAY);
  }

  async load(): Promise<void> {
    const { message, player } = this;
    const attempt = ++this.attempts;
    this.delayed.cancel();
    this.change('loading');
    this.patience.delay(PATIENCE);
    const url = await VOICEMAIL.getVoicemailUrl(message.recordingID).catch(nullFunc);
    if (attempt !== this.attempts) return;
    const address = url && (player ? VOICEMAIL.transformVoicemailUrl(url) : secureAddress(url));
    if (!address) {
      const { RefreshVMNoServer, RefreshVM, Fax, Voicemail } = Locale.S;
      return this.fail(
        format(kivo.app.launchedWithoutServer ? RefreshVMNoServer : RefreshVM, message.fax ? Fax : Voicemail),
      );
    }
    LOG.d('voicemail', `The message is at ${shownAddress(address)}`);
    this.address = address;
    if (!player) return this.onLoaded();
    this.patience.delay(PATIENCE);
    await player.load(address, message);
  }

  /** Called while the message comes. */
  onProgress(): void {
    if (this.state === 'loading') this.patience.delay(PATIENCE);
  }

  /** Called when the message has come, also after its time has run out. */
  onLoaded(): void {
    this.change('loaded');
  }

  onError(error: unknown): void {
    const code = error instanceof VoicemailLoadError ? error.code : -1;
    if (code === PlaybackError.AUDIO_ERROR) {
      const secure = this.address.startsWith('http:') && secureAddress(this.address);
      if (secure && secure.startsWith('https:'))
        return void this.player?.load((this.address = secure), this.message);
      void VOICEMAIL.removeMsgFromDBAndRefresh(this.message.recordingID);
    }
    this.fail(Locale.S[failures[code] ?? 'UnableToPlayRecording']);
  }

  stop(): void {
    this.attempts++;
    this.delayed.cancel();
    this.patience.cancel();
    this.player?.abort();
  }

  private fail(text: string): void {
    // The message may have been deleted elsewhere: the list says.
    void VOICEMAIL.fetchVoiceMailMessages();
    this.change('error', `${this.message.fax ? Locale.S.FaxError : Locale.S.VmError}: ${text}`);
  }

  private change(state: LoadState, error = ''): void {
    this.state = state;
    this.patience.cancel();
    this.show(state, error);
  }
}
