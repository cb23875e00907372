import { Locale } from '../../core/locale.ts';
import { isTelephonyOnlyMode } from '../../server/user/rights.ts';
import { PSP } from '../../softphone/index.ts';
import type { IconName } from '../../widgets/icon.ts';
import { PopupList } from '../../widgets/popup-list.ts';
import type { PopupItem } from '../../widgets/popup-row.ts';
import { anchorOf, POPUP_W } from './anchor.ts';
import { isFailure } from './softphone-texts.ts';
import { AVDEVICEMODEL, type DeviceKind } from '../../softphone/devices.ts';

/** The microphones, speakers and cameras, each kind with its choices beside it. */
export async function openDeviceMenu(button: Element): Promise<void> {
  await AVDEVICEMODEL.getDevicesFromNative(false, true);
  const { HardwareSettings, SelectADevice, Microphone, Audio, TakePhoto, NoDevicesAvailable } = Locale.S;
  const isUsable = PSP.isPspOn() && !isFailure(PSP.getStackState());
  const kind = (name: DeviceKind, label: string, icon: IconName): PopupItem => {
    const devices = AVDEVICEMODEL.getDevices()[name];
    const inUse = AVDEVICEMODEL.getInUseDevice(name) || undefined;
    return {
      label,
      icon,
      secondaryLabel: devices.length > 0 ? (inUse?.Name ?? '') : NoDevicesAvailable,
      disabled: !isUsable || devices.length === 0,
      subMenuOptions: devices.map(({ ID, Name }) => ({
        label: Name,
        inUse: ID === inUse?.ID,
        func: () => AVDEVICEMODEL.selectDevice(ID, true),
      })),
    };
  };
  const hasVideo = !isTelephonyOnlyMode();
  const items = [
    { label: HardwareSettings, secondaryLabel: hasVideo ? SelectADevice : '', titleItem: true },
    kind('audioInputDevices', Microphone, 'mute'),
    kind('audioOutputDevices', Audio, 'speaker'),
    ...(hasVideo ? [kind('videoInputDevices', TakePhoto, 'video')] : []),
  ];
  PopupList(...anchorOf(button), items, {
    direction: 'up',
    w: POPUP_W,
    className: 'popup-list device-selection-popup',
  });
}
