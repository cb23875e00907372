import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import { get as getSetting } from '../../core/settings/lookup.ts';
import { slots } from '../../core/slots.ts';
import { lacksSpeaker } from '../../core/utils/speaker.ts';
import { useSpeaker } from '../../softphone/web/devices.ts';
import { BufferAudio } from './buffer-audio.ts';
import { PlaybackError, VoicemailLoadError } from './errors.ts';
import { VOICEMAIL } from './index.ts';
import { isDuvo, TAG } from './state.ts';
import { isUnread, type VoicemailMessage } from './message.ts';

interface PlaybackOptions {
  onLoadingStateChanged?(isLoading: boolean): void;
  onPlayingStateChanged(isPlaying: boolean): void;
  /** Once for each load. */
  onLoaded(): void;
  /** From 0 to 1: of the download, and once that is done, of the message. */
  onProgress(fraction: number): void;
  onError(error: unknown): void;
}

/** The Windows desktop's player, which fetches the address itself. */
type NativeAudio = HTMLAudioElement & { unload?(): void };

const nativeAudio = () =>
  build.win10 ? (globalThis as { NativeAudio?: new () => NativeAudio }).NativeAudio : undefined;

const mediaErrors = [
  'UNKOWN ERROR',
  'MEDIA_ERR_ABORTED',
  'MEDIA_ERR_NETWORK',
  'MEDIA_ERR_DECODE',
  'MEDIA_ERR_SRC_NOT_SUPPORTED',
];

function makeAudio(): NativeAudio | BufferAudio {
  const Native = nativeAudio();
  if (Native) return new Native();
  if (!build.browser || kivo.platformData?.BF?.toLowerCase() !== 'safari') return new Audio();
  try {
    return new BufferAudio();
  } catch {
    LOG.w(TAG, 'trying to use Web Audio API but it is not available');
    return new Audio();
  }
}

/** Fetches one voice message and plays it. */
export class VoicemailPlayback {
  readonly audio = makeAudio();
  readonly nativePlayback = Boolean(nativeAudio());
  playing = false;
  aborted = false;
  private readonly options: PlaybackOptions;
  /** The user wants to hear each message at once, and hasn't turned to anything else meanwhile. */
  private startsAtOnce = false;
  private message: VoicemailMessage | undefined;
  private download: AbortController | undefined;
  private blobUrl: string | undefined;
  private state: 'empty' | 'loading' | 'loaded' = 'empty';

  constructor(options: PlaybackOptions) {
    this.options = options;
    for (const name of ['timeupdate', 'ended', 'play', 'pause', 'loadeddata', 'canplaythrough']) {
      this.audio.addEventListener(name, (event) => this.updateAudio(event));
    }
    this.audio.addEventListener('error', () => this.audioError());
  }

  /** In seconds. */
  get duration(): number {
    const { duration } = this.audio;
    return duration > 0 && Number.isFinite(duration) ? duration : Number(this.message?.length) || 0;
  }

  /** Failures go to `onError`. */
  async load(url: string, message: VoicemailMessage): Promise<void> {
    if (this.aborted) return;
    this.unload();
    const { signal } = (this.download = new AbortController());
    this.message = message;
    this.startAtOnce(Boolean(getSetting('voicemailAutoplay')));
    try {
      const data = this.nativePlayback
        ? url
        : await VOICEMAIL.loadVoicemail(url, { onProgress: this.options.onProgress, signal });
      if (build.browser && !(this.audio instanceof BufferAudio)) await useSpeaker(this.audio);
      if (signal.aborted) return;
      if (isUnread(message)) VOICEMAIL.markVMAsRead(message).catch(nullFunc);
      this.setSource(data);
    } catch (error) {
      if (signal.aborted) return;
      this.options.onLoadingStateChanged?.(false);
      this.options.onError(error);
    }
  }

  private startAtOnce(startsAtOnce: boolean): void {
    this.startsAtOnce = startsAtOnce;
    // iOS loads only what it plays.
    this.audio.autoplay = build.ios || startsAtOnce;
  }

  private setSource(data: Blob | string): void {
    const { audio } = this;
    this.state = 'loading';
    if (audio instanceof BufferAudio) void audio.load(data as Blob);
    else audio.src = typeof data === 'string' ? data : (this.blobUrl = URL.createObjectURL(data));
  }

  updateAudio({ type }: Event): void {
    if (type === 'play' || type === 'pause' || type === 'ended') this.setPlaying(type === 'play');
    else if (type === 'canplaythrough' || (type === 'loadeddata' && build.browser)) this.onReady();
    else if (type === 'timeupdate' && this.state === 'loaded' && this.duration > 0) {
      this.options.onProgress(Math.min(1, this.audio.currentTime / this.duration));
    }
  }

  private setPlaying(isPlaying: boolean): void {
    if (isPlaying === this.playing) return;
    this.playing = isPlaying;
    if (build.android) slots.PLATFORM_PLUGIN?.setAudioPath(isPlaying);
    this.options.onPlayingStateChanged(isPlaying);
  }

  /** The message can be played. The audio says so again after each seek, which doesn't count. */
  private onReady(): void {
    if (this.state !== 'loading') return;
    this.state = 'loaded';
    LOG.d(TAG, 'Voice mail message is loaded.');
    if (build.ios && !this.startsAtOnce) this.audio.pause();
    this.options.onLoadingStateChanged?.(false);
    this.options.onLoaded();
  }

  audioError(): void {
    if (this.state === 'empty') return;
    const error = 'error' in this.audio ? this.audio.error : undefined;
    const text = `Voice mail message audio error: ${mediaErrors[error?.code ?? 0]}`;
    LOG.e(TAG, text);
    // On macOS the player complains of these messages, and then plays them.
    if (build.osx && isDuvo()) return;
    const reason = lacksSpeaker(error) ? PlaybackError.NO_SPEAKER : PlaybackError.AUDIO_ERROR;
    this.options.onError(new VoicemailLoadError(text, reason));
  }

  play(): void {
    const { audio } = this;
    if (this.state !== 'loaded') return;
    if (this.playing) return this.pause();
    // Wakes the audio session.
    if (build.ios) kivo.playSound('');
    if (audio.currentTime >= this.duration) audio.currentTime = 0;
    // `play` fails when a pause comes before the sound.
    Promise.resolve(audio.play()).catch(nullFunc);
  }

  pause(): void {
    this.startAtOnce(false);
    this.audio.pause();
    this.setPlaying(false);
  }

  togglePlaying(): void {
    if (this.playing) this.pause();
    else this.play();
  }

  setPlaybackPosition(fraction: number): void {
    if (this.state === 'loaded') this.audio.currentTime = fraction * this.duration;
  }

  /** Ends a download, and lets go of the data. */
  unload(): void {
    const { audio, state } = this;
    this.download?.abort();
    this.state = 'empty';
    if (state === 'empty') return;
    this.pause();
    if (audio instanceof BufferAudio) return void audio.load();
    audio.unload?.();
    audio.src = '';
    if (this.blobUrl) URL.revokeObjectURL(this.blobUrl);
    this.blobUrl = undefined;
  }

  abort(): void {
    this.unload();
    this.aborted = true;
  }
}
