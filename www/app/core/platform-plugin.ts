/** What the platform's native part offers beyond the shell; a plugin may lack any of it. */
export interface PlatformPlugin {
  log?(level: number, tag: string, text: string): void;
}
