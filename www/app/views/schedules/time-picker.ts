import { createDiv } from '../../core/dom/elements.ts';
import { Locale } from '../../core/locale.ts';
import { get as getSetting } from '../../core/settings/lookup.ts';
import { dialogBase } from '../../widgets/dialogs/dialog-base.ts';
import { HomingSpindle } from '../../widgets/wheel.ts';
import { fromItems, toItems, wheelsFor, type TimeOfDay, type WheelItems } from './wheel-times.ts';

/** Has a time of day picked on wheels, in steps of five minutes. */
export class TimePicker extends dialogBase {
  constructor(hour: number, min: number, onSave: (time: TimeOfDay) => void) {
    super(Locale.S.PickTime, 2);
    const { Hour, Minute, AM, PM, Save } = Locale.S;
    const is12Hour = getSetting('general.time_format') === '12h';
    const strip = this.addBlock(false, 'timing-control-strip');
    createDiv(strip, 'timing-control-screen middle-screen');
    const start = toItems({ hour, min }, is12Hour);
    const wheels = wheelsFor(is12Hour).map((items, index) => {
      if (index === 1) createDiv(strip, 'timing-control-separator', ':');
      const wheel = new HomingSpindle(strip, items, start[index]!);
      wheel.frame.ariaLabel = [Hour, Minute, `${AM}/${PM}`][index]!;
      return wheel;
    });
    const save = () => onSave(fromItems(wheels.map((wheel) => wheel.getSelectedItem()) as WheelItems));
    this.addCancelButton();
    this.addDefaultButton(Save, save);
    this.focusOnDesktops(wheels[0]!.frame);
  }
}
