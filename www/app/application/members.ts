import type { PlatformData } from '../core/bridge/shell.ts';
import type { App } from './app.ts';

/** What the application keeps on the namespace: the device's facts and the hooks that the shell's callbacks run. */
export interface AppMembers {
  app: App;
  platformData: PlatformData;
  onStdLoadCalled?: boolean;

  /** The kind of device. Exactly one of the three is set, once, at the start. */
  tablet?: boolean;
  phone?: boolean;
  desktop?: boolean;

  paused?: boolean;
  backgrounded?: boolean;
  onPause?: (user?: boolean) => void;
  onResume?: () => void;
  handleEnterBackground?: () => void;
  handleEnterForeground?: () => void;

  onKeyboardWillShow?: () => void;
  onKeyboardWillHide?: () => void;
  onKeyboardDidShow?: () => void;
  onKeyboardDidHide?: () => void;
  responseTriggered?: (x: number, y: number) => void;

  onNativeMenuItem?: (id: number) => void;
  /** The user has chosen a status in the Mac's menu. */
  onPopupMenuOptionState?: (name: string) => void;
}
