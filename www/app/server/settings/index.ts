import { getSettingsFromDottedString } from './lookup.ts';
import { isLoggedIn, load, loaded, reset, save, setLoggedIn } from './persistence.ts';
import {
  getTOLastScreenPosition,
  setCallFloaterEnabled,
  setDefaultDevice,
  setTOLastScreenPosition,
} from './preferences.ts';
import { printSettingsToLog } from './print.ts';
import { getServerVersion, onStart, startSync } from './server-version.ts';
import { get, getIsConfigurableFromSetting, set } from './values.ts';

let cloudSettingsHidden = true;

/** All that the app remembers: one tree of values, in one file. */
export const SETTINGS = {
  /** The bus message that settings screens post. */
  SETTINGS_CHANGED: 'settingsChanged',
  /** Shared with the statuses' calendar check. */
  calSettingsPristine: false,

  load,
  loaded,
  save,
  reset,
  isLoggedIn,
  setLoggedIn,

  get,
  set,
  getSettingsFromDottedString,
  getIsConfigurableFromSetting,
  printSettingsToLog,
  /** Whether a configuration has been applied. */
  isDeployed: () => getSettingsFromDottedString('general.log_level', true) !== undefined,

  onStart,
  startSync,
  getServerVersion,

  setDefaultCameraInfo: (id: string, name: string) => setDefaultDevice('Camera', id, name),
  setDefaultInputAudioInfo: (id: string, name: string) => setDefaultDevice('InputAudio', id, name),
  setDefaultOutputAudioInfo: (id: string, name: string) => setDefaultDevice('OutputAudio', id, name),
  clearDefaultCameraInfo: () => setDefaultDevice('Camera', '', ''),
  clearDefaultInputAudioInfo: () => setDefaultDevice('InputAudio', '', ''),
  clearDefaultOutputAudioInfo: () => setDefaultDevice('OutputAudio', '', ''),
  setCallFloaterEnabled,
  setTOLastScreenPosition,
  getTOLastScreenPosition,

  getFerrunSettingsHidden: () => cloudSettingsHidden,
  setFerrunSettingsHidden(hidden: boolean): void {
    cloudSettingsHidden = hidden;
  },
};
