/** The window's size in CSS pixels, and how it is held and touched. */
export interface Viewport {
  w: number;
  h: number;
  touch?: boolean;
  landscape?: boolean;
  onResume?: () => void;
  onPause?: (user: boolean) => void;
}

/** The app's namespace: what the host shell calls and what it is asked through. `main.ts` fills it. */
export interface Kivo {
  v: Viewport;
}

export const kivo = { v: { w: 0, h: 0 } } as Kivo;
