import { html, nothing, render } from 'lit';
import { log } from '../../services/log.ts';
import { clipTypes, recordCamera } from '../../services/recorder/camera.ts';
import { openDevices } from '../../services/recorder/devices.ts';
import { t } from '../../services/texts.ts';
import { timeStamp } from '../../services/uploads.ts';
import { Dropdown } from '../../ui-kit/dropdown.ts';
import { iconButton } from '../../ui-kit/icon-button.ts';
import { icon } from '../../ui-kit/svg.ts';
import { leaveBehind } from '../composer/left-behind.ts';
import { maxFileSize } from '../files/checks.ts';
import { sendAttachments } from '../files/uploading.ts';
import type { View } from '../state.ts';

const constraints = { video: { width: 480, height: 270 }, audio: { echoCancellation: true } };

/** A short clip from the camera, made in a panel of its own. Closing the panel turns the camera off and keeps the clip. */
export class VideoNote {
  readonly dropdown = new Dropdown('composer-video', (isOpen) => this.#showCamera(isOpen));
  #view: View;
  #preview = new AbortController();
  #stream: MediaStream | undefined;
  #stopRecording: (() => void) | undefined;
  #held: { clip: Blob; address: string } | undefined;

  constructor(view: View) {
    this.#view = view;
  }

  /** Whether there is a clip, or one is being recorded. */
  get isHeld(): boolean {
    return Boolean(this.#held ?? this.#stopRecording);
  }

  leave(conversationId: string): void {
    const clip = this.#held?.clip;
    this.#discard();
    if (clip) leaveBehind(this.#view, conversationId, { video: clip });
  }

  restore(clip: Blob): void {
    this.#hold(clip);
  }

  button(isDisabled: boolean) {
    const { dropdown } = this;
    const toggle = ({ currentTarget }: Event) => dropdown.toggle(currentTarget as HTMLElement);
    render(dropdown.isOpen ? this.#panel() : nothing, dropdown.panel);
    return [
      iconButton(icon('video-call'), 'wz_chat.sendVideoMessage', toggle, {
        isDisabled: isDisabled && !dropdown.isOpen,
      }),
      dropdown.panel,
    ];
  }

  #panel() {
    const stop = this.#stopRecording;
    if (this.#held)
      return html`<video controls playsinline src=${this.#held.address}></video>
        <footer>
          ${iconButton(icon('remove'), 'wz_chat.delete', () => this.#hold(undefined))}
          ${iconButton(icon('send'), 'wz_chat.send', () => this.#sendVideoRecording(), { isDisabled: !this.#view.composer.mayAttach })}
        </footer>`;
    const label = stop ? 'wz_chat.clickToStopRecording' : 'wz_chat.startVideoRecording';
    return html`<video autoplay playsinline .muted=${true} .srcObject=${this.#stream ?? null}></video>
      <footer class="camera">
        ${stop ? html`<i class="recording-dot"></i>` : nothing}
        ${iconButton(icon(stop ? 'record-on' : 'record-off'), label, () => (stop ? stop() : this.#record()), { isDisabled: !this.#stream })}
      </footer>`;
  }

  #showCamera(isOpen: boolean): void {
    this.#stopRecording?.();
    this.#preview.abort();
    this.#stream = undefined;
    if (isOpen && !this.#held) void this.#startVideoPreview();
    this.#view.composer.draw();
  }

  async #startVideoPreview(): Promise<void> {
    const { signal } = (this.#preview = new AbortController());
    try {
      this.#stream = await openDevices(constraints, signal);
      this.#focusControl();
    } catch (error) {
      if (!signal.aborted) this.#fail(error);
    }
  }

  async #record(): Promise<void> {
    const view = this.#view;
    const { id, composer } = view;
    const { visit } = composer;
    try {
      const { finished, stop } = recordCamera(this.#stream!, maxFileSize);
      this.#stopRecording = stop;
      view.composer.draw();
      const { clip, isFull } = await finished;
      this.#stopRecording = undefined;
      if (visit.aborted) {
        if (clip.size) leaveBehind(view, id, { video: clip });
        return;
      }
      if (isFull) view.showWarning(t('wz_chat.maxRecordingLimitReached'));
      this.#hold(clip.size ? clip : undefined);
    } catch (error) {
      this.#fail(error);
    }
  }

  #fail(error: unknown): void {
    log.error('record.service.startVideoPreview(): Error', error);
    this.#view.showError(t('wz_chat.cameraNotAvailable'));
    this.dropdown.close();
  }

  #discard(): void {
    this.dropdown.close();
    this.#hold(undefined);
  }

  #hold(clip: Blob | undefined): void {
    if (this.#held) URL.revokeObjectURL(this.#held.address);
    this.#held = clip && { clip, address: URL.createObjectURL(clip) };
    this.#showCamera(this.dropdown.isOpen);
    this.#focusControl();
  }

  #focusControl(): void {
    this.#view.composer.draw();
    this.dropdown.panel.querySelector<HTMLElement>('button:last-of-type')?.focus();
  }

  #sendVideoRecording(): void {
    const view = this.#view;
    const { id, composer } = view;
    const content = this.#held!.clip;
    this.#discard();
    composer.focus();
    const ending = content.type === clipTypes.mp4 ? 'mp4' : 'webm';
    const name = `videonote-${timeStamp()}.${ending}`;
    void sendAttachments(view, id, [{ name, content, type: clipTypes[ending] }]);
  }
}
