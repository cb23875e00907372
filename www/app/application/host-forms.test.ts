import { afterEach, expect, test, vi } from 'vitest';
import { PHONE_UI } from '../calls/dial/phone-ui.ts';
import { DialogUtils } from '../widgets/dialogs/dialog-utils.ts';
import { hostForms as host } from './host-forms.ts';

afterEach(() => void vi.restoreAllMocks());

test('hosts dial and tell with a place for each wish, and may leave places empty', () => {
  const dial = vi.spyOn(PHONE_UI, 'makePhoneCall').mockReturnValue();
  const phone = { id: 501 };
  host.PHONE_UI.makePhoneCall('2002', null, true, host.PHONE_UI.PSP_AUDIO, false, null, phone);
  const wishes = { forcePrompt: true, type: PHONE_UI.PSP_AUDIO, softphoneOnly: false, preselected: phone };
  expect(dial).toHaveBeenCalledWith('2002', null, wishes);

  const tell = vi.spyOn(DialogUtils, 'showToast').mockReturnValue({} as never);
  const onClose = () => {};
  host.DialogUtils.showToast('Busy', 'Call', null, onClose);
  expect(tell).toHaveBeenCalledWith('Busy', 'Call', { tone: null, onClose, tags: undefined });
});
