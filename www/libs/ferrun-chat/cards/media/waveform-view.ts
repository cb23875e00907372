import { html } from 'lit';
import { styleMap } from 'lit/directives/style-map.js';
import { BaseElement, define } from '../../../elements/base.ts';
import { drawWaveform } from './waveform.ts';

/** A clip's waveform in the text colour: strong where it has been played, faint where it has not. */
class VxWaveform extends BaseElement {
  static override properties = { levels: { attribute: false }, percent: { attribute: false } };

  /** The loudness, from `levelsOf`. Without it, a line is drawn. */
  declare levels: number[] | undefined;
  declare percent: number;
  #resizes = new ResizeObserver(() => this.#draw());

  protected override gone(): void {
    this.#resizes.disconnect();
  }

  protected override render() {
    const played = { clipPath: `inset(0 ${100 - (this.percent || 0)}% 0 0)` };
    if (!this.levels)
      return html`<div class="audio-placeholder"></div>
        <div class="audio-placeholder audio-progress" style=${styleMap(played)}></div>`;
    return html`<canvas class="audio-waveforms"></canvas
      ><canvas class="audio-progress" style=${styleMap(played)}></canvas>`;
  }

  protected override updated(changed: Map<PropertyKey, unknown>): void {
    if (!changed.has('levels')) return;
    // Observing anew reports the size, and so draws.
    this.#resizes.disconnect();
    if (this.levels) this.#resizes.observe(this);
  }

  #draw(): void {
    for (const canvas of this.querySelectorAll('canvas')) drawWaveform(canvas, this.levels ?? []);
  }
}

define('vx-waveform', VxWaveform);
