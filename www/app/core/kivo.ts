import type { AppMembers } from '../application/members.ts';
import type { DialogSlots } from './bridge/dialogs.ts';
import type { bridge } from './bridge/index.ts';
import type { GestureSlot } from './bridge/pictures.ts';
import type { DomOperations } from './dom/operations.ts';
import type { namespace } from './namespace.ts';
import type { nativeAnswers } from '../device/plugin/index.ts';

/** The window's size in CSS pixels, and how it is held and touched. */
interface Viewport {
  w: number;
  h: number;
  touch?: boolean;
  landscape?: boolean;
  onResume?: () => void;
  onPause?: (user: boolean) => void;
}

type Namespace = typeof namespace;
type Bridge = typeof bridge;
type NativeAnswers = typeof nativeAnswers;

/** The app's namespace: what the host shell calls and what it is asked through. `setup.ts` fills it. */
export interface Kivo
  extends Namespace, Bridge, NativeAnswers, GestureSlot, DialogSlots, DomOperations, AppMembers {
  v: Viewport;
  /** The chosen language, one of `locales`. */
  appLang: string;
  /** For Windows: leaves the window where it is when a call ends that another program has started. */
  suppressForegroundOnEndCall?: boolean;
}

export const kivo = { v: { w: 0, h: 0 } } as Kivo;
