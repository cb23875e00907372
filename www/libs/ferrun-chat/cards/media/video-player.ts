import { html, nothing } from 'lit';
import { define } from '../../../elements/base.ts';
import { follow } from '../../helpers/follow.ts';
import { addressOf, getAttachmentAsBlob } from '../../services/downloads.ts';
import { log } from '../../services/log.ts';
import { currentlyPlaying$ } from '../../services/playing.ts';
import { t } from '../../services/texts.ts';
import type { IconName } from '../../ui-kit/icon-names.ts';
import { icon } from '../../ui-kit/svg.ts';
import { BaseCardComponent } from '../card-host.ts';
import { getFormattedTime, percentOf } from './waveform.ts';

/** A video is fetched whole, so only once its card is within half a list's height of the view. */
const nearMargin = '50%';

class VideoPlayer extends BaseCardComponent {
  static override properties = {
    conversationId: { attribute: false },
    attachmentId: { attribute: false },
    stage: { state: true },
  };

  declare conversationId: string;
  declare attachmentId: string;
  declare private stage: 'loading' | 'loaded' | 'failed' | undefined;

  #video = Object.assign(document.createElement('video'), { playsInline: true, preload: 'metadata' });
  #download: Promise<void> | undefined;

  constructor() {
    super();
    const video = this.#video;
    for (const type of ['play', 'pause', 'timeupdate', 'volumechange', 'durationchange'])
      video.addEventListener(type, () => this.requestUpdate());
    video.addEventListener('play', () => currentlyPlaying$.next(video));
    video.addEventListener('playing', () => this.#log('handlePlaying'));
    video.addEventListener('pause', () => this.#log('handlePause'));
    video.addEventListener('ended', () => (video.currentTime = 0));
    video.addEventListener('error', () => this.#fail(video.error?.message));
    video.addEventListener('click', () => this.togglePlay());
  }

  protected override firstUpdated(): void {
    const near = new IntersectionObserver(
      (entries) => {
        if (!entries.some(({ isIntersecting }) => isIntersecting)) return;
        near.disconnect();
        void this.downloadAttachment();
      },
      { root: this.host?.view.maincontent ?? null, rootMargin: nearMargin },
    );
    near.observe(this);
    follow(currentlyPlaying$, this.signal, (playing) => playing !== this.#video && this.#video.pause());
    this.signal.addEventListener('abort', () => near.disconnect());
  }

  downloadAttachment(): Promise<void> {
    return (this.#download ??= this.#fetch());
  }

  async #fetch(): Promise<void> {
    this.stage = 'loading';
    try {
      const blob = await getAttachmentAsBlob({
        conversationId: this.conversationId,
        attachmentId: this.attachmentId,
      });
      this.#video.src = await addressOf(blob, this.signal);
      this.stage = 'loaded';
    } catch (error) {
      this.#fail(error);
    }
  }

  #fail(error: unknown): void {
    if (this.signal.aborted) return;
    log.error('[video-player.downloadAttachment()]', this.conversationId, this.attachmentId, error);
    this.stage = 'failed';
    this.#download = undefined;
    this.#video.pause();
  }

  #log(operation: string): void {
    log.info(`[video-player.${operation}()]`, this.conversationId, this.attachmentId);
  }

  async togglePlay(): Promise<void> {
    if (!this.#video.paused) return this.#video.pause();
    if (!this.host) return;
    await this.downloadAttachment();
    // A file that can't be played raises the element's error; any other refusal leaves the play button.
    if (this.stage === 'loaded') await this.#video.play().catch(() => {});
  }

  async toggleFullScreen(): Promise<void> {
    const video: HTMLVideoElement & { webkitEnterFullscreen?(): void } = this.#video;
    try {
      // An iPhone puts no element on the whole screen, but has a player of its own for that.
      if (!document.fullscreenEnabled && video.webkitEnterFullscreen) video.webkitEnterFullscreen();
      else await video.requestFullscreen();
    } catch (error) {
      log.error('[video-player.toggleFullScreen()]', this.conversationId, this.attachmentId, error);
    }
  }

  /** Draws the player. The same button plays and pauses, large or in the bar, so that it keeps the focus. */
  protected override render() {
    const { paused } = this.#video;
    return html`${this.#video}
      <div class=${paused ? 'video-initial' : 'video-controls'}>
        <button
          type="button"
          class="video-toggle"
          aria-label=${t(paused ? 'wz_chat.playVideo' : 'wz_chat.pause')}
          aria-busy=${this.stage === 'loading'}
          ?disabled=${paused && !this.host}
          @click=${() => this.togglePlay()}
        >
          ${icon(paused ? 'play-solid' : 'pause-solid')}
        </button>
        ${paused ? nothing : this.#controls()}
        ${this.stage === 'failed' ? html`<p role="alert">${t('wz_chat.failedToLoadVideo')}</p>` : nothing}
      </div>`;
  }

  #controls() {
    const video = this.#video;
    const { currentTime, duration, muted } = video;
    const button = (name: IconName, label: string, press: () => unknown) =>
      html`<button type="button" aria-label=${t(label)} @click=${press}>${icon(name)}</button>`;
    // Phones let a page mute, but not change the volume.
    const toggleVolume = () => (video.muted = !video.muted);
    return html`<progress max="100" .value=${percentOf(video)}></progress>
      <span class="video-time"
        >${getFormattedTime(currentTime)}${Number.isFinite(duration) ? ` / ${getFormattedTime(duration)}` : ''}</span
      >
      ${button(muted ? 'mute-solid' : 'volume-control-solid', muted ? 'wz_chat.soundOn' : 'wz_chat.soundOff', toggleVolume)}
      ${button('request-fullscreen', 'wz_chat.fullScreen', () => this.toggleFullScreen())}`;
  }
}

define('app-video-player', VideoPlayer);
