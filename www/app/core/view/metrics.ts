import type { LayoutMetrics, LayoutMode } from '../../../start/layout.ts';
import { build } from '../build.ts';
import { facts } from '../facts.ts';
import { kivo } from '../kivo.ts';

export type { LayoutMode };

/** The layout modes and sizes from the build, with the questions that screens have about them. */
export const METRICS = layoutMetrics(JSON.parse(build.metrics) as LayoutMetrics);

export function layoutMetrics(metrics: LayoutMetrics) {
  const modesArr: LayoutMode[] = Object.entries(metrics.modes).map(([name, mode]) => ({ ...mode, name }));
  const modes = Object.fromEntries(modesArr.map((mode) => [mode.name, mode]));

  return {
    ...metrics,
    modes,
    modesArr,
    /** A mode's name is also the class that the main area carries while the mode is current. */
    modeClasses: modesArr.map((mode) => mode.name),
    modeDefault: modes[metrics.modeDefaultName]!,
    /** Undefined before the first layout. In a layout without modes it stays undefined. */
    currentMode: undefined as LayoutMode | undefined,

    isStatic(): boolean {
      return this.STATIC_LAYOUT;
    },
    /** Whether list and detail stand side by side. A call or meeting takes the detail's place. */
    isSplitScreen(): boolean {
      return this.STATIC_LAYOUT && Boolean(this.currentMode?.splitScreen) && !callOrMeetingShows();
    },
    isSplitScreenWithCall(): boolean {
      return this.STATIC_LAYOUT && Boolean(this.currentMode?.splitScreen) && callOrMeetingShows();
    },
    /** The modes usable at a window width, best first; equal ones in the build's order. */
    getValidModes(width = kivo.v.w): LayoutMode[] {
      return modesArr
        .filter(({ minW, maxW }) => (!minW || minW <= width) && (!maxW || maxW >= width))
        .sort((a, b) => b.priority - a.priority);
    },
  };
}

/**
 * Whether a call or meeting takes the place of the detail. Not in a client that is a phone only: there a call has
 * the whole window, or none of it.
 */
function callOrMeetingShows(): boolean {
  if (facts.isTelephonyOnlyMode()) return false;
  return facts.callCount() > 0 || facts.isInMeet();
}
