/** What the platform's native part offers beyond the shell; a plugin may lack any of it. */
export interface PlatformPlugin {
  init?(): void;
  log?(level: number, tag: string, text: string): void;
  notifyLogLevel?(mask: number): void;
  setLocale?(language: string): void;
  disableGPUStatus?(): Promise<unknown>;
  isVorlundSupportingPushOnDevice?(): Promise<boolean>;
  /** Set by the app; told whether something is near the screen. */
  onProximityChanged?: (near: boolean) => void;
}
