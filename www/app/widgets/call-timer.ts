import { createDiv } from '../core/dom/elements.ts';
import { slots } from '../core/slots.ts';
import { facts } from '../core/facts.ts';

const SECOND_MS = 1000;

/** 01:05, and from an hour on 01:02:05. */
export function timerText(seconds: number): string {
  const minutes = Math.floor(seconds / 60);
  const parts = minutes < 60 ? [minutes] : [Math.floor(minutes / 60), minutes % 60];
  return [...parts, Math.floor(seconds % 60)].map((part) => String(part).padStart(2, '0')).join(':');
}

/** How long a call has lasted. */
export class CallTimer {
  readonly timerDiv: HTMLElement;
  /** In ms since 1970; 0 while no time runs. */
  startTime = 0;
  private tick: ReturnType<typeof setTimeout> | undefined;

  constructor(container: Node) {
    this.timerDiv = createDiv(container, 'call-timer numbers');
  }

  /** Shows the timer. Without a start time it stays empty. */
  start(startTime = 0): void {
    if (startTime) {
      this.startTime = startTime;
      this.update();
    } else {
      this.stop();
    }
    this.timerDiv.className = 'call-timer numbers show';
  }

  /** Draws the time, and again as each second begins. So no second is skipped, and all timers change together. */
  private update(): void {
    // The clock that gave the start may run ahead of ours.
    const elapsed = Math.max(0, Date.now() - this.startTime);
    this.timerDiv.textContent = timerText(elapsed / SECOND_MS);
    clearTimeout(this.tick);
    this.tick = setTimeout(() => this.update(), SECOND_MS - (elapsed % SECOND_MS));
  }

  stop(): void {
    clearTimeout(this.tick);
    this.startTime = 0;
    this.timerDiv.textContent = '';
    this.timerDiv.className = 'call-timer numbers';
    if (facts.isInServiceMeet() && !facts.useJsSdk())
      slots.PLATFORM_PLUGIN?.stopDavavaMeetBannerCallTimer?.();
  }

  getStartTime(): number {
    return this.startTime;
  }
}
