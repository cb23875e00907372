import type { templates } from '../../../templates/templates.g.ts';
import { setClass } from '../../core/dom/elements.ts';
import { handleEvent } from '../../core/dom/events.ts';
import { Locale } from '../../core/locale.ts';
import type { PartsOf } from '../../core/markup.ts';
import { durationString } from '../../core/text/times.ts';
import { icon } from '../../widgets/icon.ts';
import { ProgressBar } from '../../widgets/progress-bar.ts';
import { handlePress } from '../../widgets/press.ts';

export type MessageFrame = PartsOf<typeof templates.voicemailFaxContainer>;

/** How far an arrow key moves the dot. */
const STEP = 0.02;

/** The round button and the bar with its times. */
export class PlayerControls {
  private readonly frame: MessageFrame;
  private readonly bar: ProgressBar;
  /** The message's length in seconds; 0 until there is something to play. */
  private length = 0;

  constructor(frame: MessageFrame, toggle: () => void, seek: (fraction: number) => void) {
    this.frame = frame;
    this.bar = new ProgressBar(frame.content, '', seek);
    const slider = this.bar.slider!;
    Object.assign(slider, { ariaLabel: Locale.S.Voicemail, step: STEP });
    // While it is dragged, the time is that to which it leads.
    handleEvent(slider, 'input', () => this.showTime(slider.valueAsNumber));
    handlePress(frame.playpause, toggle);
    this.setLength(0);
    this.setPlaying(false);
  }

  setLength(seconds: number): void {
    this.length = seconds;
    this.frame.playpause.disabled = seconds === 0;
    this.frame.length.textContent = seconds ? durationString(seconds) : '';
    if (seconds) this.bar.showSlider();
    else this.bar.hideSlider();
    this.setProgress(0);
  }

  setProgress(fraction: number): void {
    this.bar.set(fraction);
    if (!this.bar.dragInProgress) this.showTime(fraction);
  }

  private showTime(fraction: number): void {
    const elapsed = this.length ? durationString(fraction * this.length) : '';
    this.bar.slider!.ariaValueText = elapsed;
    this.frame.elapsed.textContent = elapsed;
  }

  setPlaying(isPlaying: boolean): void {
    const { wrapper, playpause, playIcon } = this.frame;
    setClass(wrapper, 'playing', isPlaying);
    playpause.ariaLabel = isPlaying ? Locale.S.Pause : Locale.S.PlayMessage;
    playIcon.className = icon(isPlaying ? 'pause' : 'play');
  }
}
