import { PICKUPCALL } from '../../../calls/pickup.ts';
import { createDiv } from '../../../core/dom/elements.ts';
import { Locale } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { asText } from '../../../core/utils/records.ts';
import type { JSView } from '../../../core/view/view.ts';
import { USER } from '../../../server/user/index.ts';
import { autoDismissToast } from '../../../widgets/notices/notices.ts';
import { Toggle } from '../../../widgets/toggle.ts';
import { isWithin } from '../builder/rows.ts';
import { addComplaint, closePage, FormPage } from './frame.ts';

/** In seconds. */
const LONGEST_DELAY = 300;

/** Whether the user hears of calls for the pickup group, and how soon. */
export function viewpickupCallSettings(view: JSView): void {
  const { S } = Locale;
  const { notifyPickupGroupCalls, notificationDelayTime } = USER.account;
  LOG.d('App', 'User navigated to pickupCallSettings Page');
  const form = new FormPage(view, { title: S.PickupCall, check, submit });
  const line = createDiv(form.fields, 'settings-with-info', S.NotifyOnPickupCall);
  const checked = notifyPickupGroupCalls === 'enabled';
  const notify = new Toggle(line, () => form.refresh(), '', '', '', { checked });
  notify.outer.ariaLabel = S.NotifyOnPickupCall;
  const delay = form.addInput(S.EnterTime, asText(notificationDelayTime));
  delay.input.inputMode = 'numeric';
  const complaint = addComplaint(form.fields, S.InvalidDelayTime);
  form.refresh();

  function check(): boolean {
    const isValid = isWithin(delay.getValue() || '0', { max: LONGEST_DELAY });
    delay.setDisabled(!notify.checked && isValid);
    delay.setInvalid(!isValid);
    complaint.hidden = isValid;
    return isValid;
  }

  async function submit(): Promise<void> {
    const setNotifyOnPickupCall = notify.checked ? 'enabled' : 'disabled';
    try {
      await PICKUPCALL.onEditPickupCallSettings({
        setNotifyOnPickupCall,
        notificationDelayTime: delay.getValue(),
      });
    } catch {
      autoDismissToast(S.PickupCallSettingsError);
    }
    closePage(view);
  }
}
