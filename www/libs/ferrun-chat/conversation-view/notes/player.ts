import { html } from 'lit';
import '../../cards/media/waveform-view.ts';
import { getFormattedTime, levelsOf, percentOf } from '../../cards/media/waveform.ts';
import { follow } from '../../helpers/follow.ts';
import { addressOf } from '../../services/downloads.ts';
import { log } from '../../services/log.ts';
import { currentlyPlaying$ } from '../../services/playing.ts';
import { t } from '../../services/texts.ts';
import { iconButton } from '../../ui-kit/icon-button.ts';
import { icon } from '../../ui-kit/svg.ts';
import type { View } from '../state.ts';

/** A finished voice note, to be heard before it is sent. */
export class HeldRecording {
  readonly blob: Blob;
  #view: View;
  #audio = new Audio();
  #levels: number[] | undefined;
  #ended = new AbortController();

  constructor(view: View, blob: Blob) {
    const { signal } = this.#ended;
    this.#view = view;
    this.blob = blob;
    for (const type of ['durationchange', 'timeupdate', 'play', 'pause'])
      this.#audio.addEventListener(type, () => view.composer.draw(), { signal });
    follow(currentlyPlaying$, signal, (playing) => playing !== this.#audio && this.#audio.pause());
    this.#load().catch(
      (error: unknown) => signal.aborted || log.error('chat.component.preloadAndDraw(): Error', error),
    );
  }

  end(): void {
    this.#ended.abort();
    this.#audio.pause();
  }

  template() {
    const { paused, currentTime, duration } = this.#audio;
    return html`${iconButton(icon(paused ? 'play-audio' : 'pause'), paused ? 'wz_chat.playAudio' : 'wz_chat.stop', () => this.#playRecording())}
      <span class="composer-wide">${getFormattedTime(currentTime)}</span>
      <vx-waveform
        class="composer-wide"
        .levels=${this.#levels}
        .percent=${percentOf(this.#audio)}
      ></vx-waveform>
      <span class="composer-length">${getFormattedTime(duration)}</span>`;
  }

  async #load(): Promise<void> {
    this.#audio.src = await addressOf(new Blob([this.blob], { type: 'audio/wav' }), this.#ended.signal);
    this.#levels = await levelsOf(await this.blob.arrayBuffer());
    this.#view.composer.draw();
  }

  async #playRecording(): Promise<void> {
    if (!this.#audio.paused) return this.#audio.pause();
    log.info('chat.component.playRecording()');
    currentlyPlaying$.next(this.#audio);
    try {
      await this.#audio.play();
    } catch (error) {
      // The user has pressed pause before the clip began.
      if ((error as Error).name === 'AbortError') return;
      log.error('chat.component.playRecording(): Error', error);
      this.#view.showError(t('wz_chat.failedToPlayAudio'));
    }
  }
}
