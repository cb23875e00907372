import { get } from '../../../core/settings/lookup.ts';
import { build } from '../../../core/build.ts';
import { kivo } from '../../../core/kivo.ts';
import { LOG } from '../../../core/log.ts';
import { effectiveLogMask, logMask } from '../log-level.ts';
import {
  settings,
  type Section,
  type SettingRecord,
  type SettingsTree,
} from '../../../core/settings/tree.ts';

/** The access mask of what a configuration lacks: its own. */
const ACCESS = 28;

/** Brings a downloaded configuration, in place, into the form that the app reads. */
export function updateSettings(config: SettingsTree): void {
  const general = (config.general ??= {});
  const account = config.accounts?.name_of_account ?? {};
  for (const section of [general, ...Object.values(account)]) wrapPlainValues(section);

  asSwitch(general.use_quorrel);
  if (needsRemoteWorkerService()) put(general, 'use_quorrel', true);

  // The device's clock is asked at each start. A browser takes a configuration without one, while times show.
  if (typeof general.time_format?.value === 'string' && (get('time_format_flag') || build.browser)) {
    const chosen = get('general.time_format');
    LOG.i('settings', `updateSettings() the clock stays ${chosen}, ignoring ${general.time_format.value}`);
    general.time_format.value = chosen ?? general.time_format.value;
  }

  asSwitch(general.use_softphone);
  if (build.browser && settings.selectedSipIndex === -1) {
    const configured = general.use_softphone?.value;
    LOG.d(
      'settings',
      `updateSettings() config.general.use_softphone set from ${configured} to false - defaulting`,
    );
    put(general, 'use_softphone', false);
  }
  // In development the page's own server passes everything on.
  if (build.browser && build.debug && account.zam) put(account.zam, 'server_ip', location.host);

  if (general.call_mode && !general.call_mode.value) general.call_mode.value = 'video';
  const mask = logMask(general.log_level?.value);
  put(general, 'log_level', mask);
  config.logLevel = effectiveLogMask(mask);
}

/** Yes and no may come without a record around them, where no reader would find them. */
function wrapPlainValues(section: Section): void {
  for (const [name, value] of Object.entries(section)) {
    if (typeof value === 'boolean') section[name] = { value, access: ACCESS };
  }
}

/** Texts are numbers here, and an empty one means yes. */
function asSwitch(record?: SettingRecord): void {
  if (typeof record?.value === 'string') record.value = record.value === '' || Boolean(Number(record.value));
}

/** Where calls wake the app by a push, or come through a browser, they take this road. */
function needsRemoteWorkerService(): boolean {
  return (
    build.browser || (build.ios && build.iOSCallKit) || (build.android && kivo.app.androidPushSupportedDevice)
  );
}

function put(section: Section, name: string, value: unknown): void {
  section[name] = { access: ACCESS, ...section[name], value };
}
