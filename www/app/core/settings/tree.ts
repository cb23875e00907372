/** A value that the user or the administrator may see and change, as its access mask says. */
export interface SettingRecord<T = unknown> {
  value: T;
  access?: number;
  checkType?: string;
  userChanged?: boolean;
}

/** The settings tree: plain values that models keep for themselves, and setting records at dotted paths. */
export interface SettingsTree {
  logLevel?: number;
  [name: string]: any;
}

/** Replaced as a whole on reset and on a new configuration: read it through this binding, keep no part of it. */
export let settings: SettingsTree = {};

export function replaceSettings(tree: SettingsTree): void {
  settings = tree;
}
