import { setClass } from '../../../core/dom/elements.ts';
import { reportException } from '../../../core/namespace.ts';
import { slots } from '../../../core/slots.ts';
import { AVDEVICEMODEL } from '../../../softphone/devices.ts';
import { PopupList } from '../../../widgets/popup-list.ts';
import { deviceItems } from '../../footer/device-menu.ts';

const WIDTH = 291;
/** From the button's top to below its label. */
const DROP = 77;

/** Opens at once with the devices that are known, and follows when the host tells of others. */
export function openCallDevices(button: HTMLElement): void {
  const { left, width, top } = button.getBoundingClientRect();
  const faces = () => JSON.stringify(deviceItems());
  const shown = faces();
  const menu = PopupList(left + width / 2, top + DROP, deviceItems(), {
    direction: 'down',
    w: WIDTH,
    className: 'popup-list device-selection-popup device-selection-popup-to',
    onClose: () => setClass(button, 'pressed', false),
  });
  setClass(button, 'pressed', true);
  AVDEVICEMODEL.getDevicesFromNative(false, true).then(() => {
    // Drawn anew, the rows would lose the focus.
    if (menu.popup.isConnected && faces() !== shown) menu.update(deviceItems());
  }, reportException);
  slots.HEADSET?.connectToHeadset?.('footer');
}
