import { html, nothing } from 'lit';
import { appDebounceClick } from '../../cards/directives.ts';
import { getFormattedTime } from '../../cards/media/waveform.ts';
import { isMobile } from '../../helpers/device.ts';
import { focusedField } from '../../helpers/focused-field.ts';
import { analyticEvent } from '../../records/analytics.ts';
import { log } from '../../services/log.ts';
import { NoSpeaker, recordMicrophone } from '../../services/recorder/microphone.ts';
import { t } from '../../services/texts.ts';
import { timeStamp, type Upload } from '../../services/uploads.ts';
import { iconButton } from '../../ui-kit/icon-button.ts';
import { icon } from '../../ui-kit/svg.ts';
import { leaveBehind } from '../composer/left-behind.ts';
import type { View } from '../state.ts';
import { HeldRecording } from './player.ts';

/** A recording that is under way. It has no `finish` until it has started. */
interface Capture {
  ended: AbortController;
  seconds: number;
  finish?: (take: (recording: Blob) => void) => unknown;
}

/** The composer's voice note: recorded by the browser or by the host, and held until it is sent. */
export class VoiceNote {
  #view: View;
  #capture: Capture | undefined;
  #held: HeldRecording | undefined;

  constructor(view: View) {
    this.#view = view;
  }

  get isRecording(): boolean {
    return Boolean(this.#capture?.finish);
  }

  get isHeld(): boolean {
    return Boolean(this.#held);
  }

  /** Takes the note, to be sent. */
  take(): Upload[] {
    const content = this.#held?.blob;
    if (!content) return [];
    this.#hold(undefined);
    const name = `voicenote-${timeStamp()}.wav`;
    return [{ name, content, type: 'application/octet-stream', isVoice: true }];
  }

  leave(conversationId: string): void {
    this.stop();
    const recording = this.#held?.blob;
    this.#hold(undefined);
    if (recording) leaveBehind(this.#view, conversationId, { voice: recording });
  }

  restore(recording: Blob): void {
    this.#hold(recording);
  }

  /** Ends a recording, and holds it. */
  stop(): void {
    const { composer, id } = this.#view;
    const { visit } = composer;
    // A host may hand the recording over long after the user has left.
    this.#stopRecording((recording) => {
      this.#holdIn(id, recording);
      const root = composer.draw();
      const isElsewhere = document.activeElement !== document.body && !root.contains(document.activeElement);
      if (visit.aborted || isMobile() || isElsewhere || focusedField()) return;
      root.querySelector<HTMLElement>('.composer-voice button')?.focus();
    });
  }

  button(isDisabled: boolean) {
    const { isRecording } = this;
    const label = t(isRecording ? 'wz_chat.clickToStopRecording' : 'wz_chat.clickToRecord');
    return html`<button
      type="button"
      class="vx-icon-button ${isRecording ? 'composer-recording' : ''}"
      aria-label=${label}
      data-tooltip=${label}
      ?disabled=${(isDisabled && !isRecording) || this.isHeld}
      ${appDebounceClick(() => (this.isRecording ? this.stop() : this.#startRecording()))}
    >
      ${icon(isRecording ? 'record-on' : 'microphone')}
    </button>`;
  }

  bar() {
    if (this.isRecording)
      return html`<div class="composer-voice">
        <i class="recording-dot"></i><span role="timer">${getFormattedTime(this.#capture!.seconds)}</span>
      </div>`;
    if (!this.#held) return nothing;
    const removeRecording = () => {
      this.#hold(undefined);
      this.#view.composer.focus();
    };
    return html`<div class="composer-voice">
      ${this.#held.template()} ${iconButton(icon('remove'), 'wz_chat.delete', removeRecording)}
    </div>`;
  }

  async #startRecording(): Promise<void> {
    const view = this.#view;
    if (this.#capture || this.#held) return;
    const capture: Capture = (this.#capture = { ended: new AbortController(), seconds: 0 });
    const { signal } = capture.ended;
    log.info('chat.component.startRecording()');
    try {
      capture.finish = view.recordStartOverride
        ? this.#startAtHost(signal)
        : await this.#startMicrophone(signal);
    } catch (error) {
      if (!signal.aborted) this.#fail(error);
    }
    if (signal.aborted) return;
    // Told only now that the recording runs: hosts show it to the user, and the browser might have refused.
    view.emit('onRecordStart', undefined);
    const timer = setInterval(() => this.#tick(capture), 1000);
    signal.addEventListener('abort', () => clearInterval(timer));
    view.redraw();
  }

  /** Starts a recording by the host. Its answer isn't waited for, as it may only come with the recording's end. */
  #startAtHost(signal: AbortSignal): Capture['finish'] {
    const started = Promise.resolve(this.#view.recordStartOverride!());
    started.catch((error: unknown) => signal.aborted || this.#fail(error));
    return (take) => this.#view.recordEndOverride?.(take);
  }

  async #startMicrophone(signal: AbortSignal): Promise<Capture['finish']> {
    const fileOf = await recordMicrophone(signal, () => this.#fail(new Error('The microphone is gone')));
    return (take) => take(fileOf());
  }

  #tick(capture: Capture): void {
    const view = this.#view;
    if (++capture.seconds * 1000 <= view.maxRecordingTime) return void view.composer.draw();
    view.showWarning(t('wz_chat.maxRecordingLimitReached'));
    this.stop();
  }

  /** Ends a recording after a failure. What was said until then is kept. */
  #fail(error: unknown): void {
    log.error("chat.component.startRecording(): Can't start recording", error);
    const isMute = error instanceof NoSpeaker;
    this.#view.showError(t(isMute ? 'wz_chat.noSpeaker' : 'wz_chat.audioServiceNotAvailable'));
    this.stop();
  }

  #stopRecording(take: (recording: Blob) => void): void {
    const view = this.#view;
    const { ended, finish } = this.#capture ?? {};
    if (!ended) return;
    this.#capture = undefined;
    ended.abort();
    log.info('chat.component.stopRecording()');
    if (finish) {
      view.emit('onAnalyticEvent', analyticEvent('finish_voice_recording_message'));
      view.emit('onRecordEnd', undefined);
    }
    view.redraw();
    (async () => finish?.(take))().catch((error: unknown) => {
      log.error('chat.component.stopRecording(): Error', error);
      view.showError(t('wz_chat.audioServiceNotAvailable'));
    });
  }

  /** Keeps the recording with its conversation, even if the user has gone to another one. */
  #holdIn(conversationId: string, recording: Blob): void {
    const view = this.#view;
    const isFree = view.composer.isIn(conversationId) && !this.#held && !this.#capture;
    if (isFree) this.#hold(recording);
    else leaveBehind(view, conversationId, { voice: recording });
  }

  #hold(recording: Blob | undefined): void {
    this.#held?.end();
    this.#held = recording && new HeldRecording(this.#view, recording);
    this.#view.redraw();
  }
}
