import { sizes } from '../styles/sizes.ts';

/** A way to lay out the window, usable between two window widths. */
export interface LayoutMode {
  name: string;
  minW?: number;
  maxW?: number;
  /** The highest of the usable modes wins. */
  priority: number;
  /** List and detail side by side. */
  splitScreen: boolean;
  leftMenuExpanded?: boolean;
  popupPreferences?: boolean;
  meetSidebarW?: number;
  footerH?: number;
}

export interface LayoutMetrics {
  STATIC_LAYOUT: boolean;
  modes: Record<string, Omit<LayoutMode, 'name'>>;
  modeDefaultName: string;
  general: typeof sizes;
}

/** Phones move between pages of one column; the modes are there for their default sizes only. */
export const phoneLayout: LayoutMetrics = {
  STATIC_LAYOUT: false,
  modes: { narrow: { priority: 1, splitScreen: false, footerH: 55, meetSidebarW: 0 } },
  modeDefaultName: 'narrow',
  general: sizes,
};

export function desktopLayout({ footerH, popupPreferences }: { footerH: number; popupPreferences: boolean }) {
  const common = { footerH, popupPreferences, meetSidebarW: 320 };
  return {
    STATIC_LAYOUT: true,
    modes: {
      narrow: { ...common, priority: 1, splitScreen: false, leftMenuExpanded: false, meetSidebarW: 0 },
      split: { ...common, minW: 900, priority: 2, splitScreen: true, leftMenuExpanded: false },
      wide: { ...common, minW: 1280, priority: 3, splitScreen: true, leftMenuExpanded: true },
    },
    modeDefaultName: 'narrow',
    general: { ...sizes, contactElementHeight: sizes.desktopElementHeight },
  } satisfies LayoutMetrics;
}
