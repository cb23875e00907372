import { CALL_BANNER, type CallBanner } from '../../../calls/ui/constants.ts';
import type { CallUiEntry } from '../../../calls/ui/list/entry.ts';
import { isDialling, isRinging } from '../../../calls/ui/list/primary.ts';
import { Locale } from '../../../core/locale.ts';
import { deviceLabelOf, deviceText } from './device-line.ts';
import { MEET_MODEL } from '../../../meet/channel-meets/index.ts';

/** The banner's text; empty where there is no banner. */
export function bannerText(banner: CallBanner, primary: CallUiEntry | null): string {
  const { S } = Locale;
  const rings = Boolean(primary && isRinging(primary));
  switch (banner) {
    case CALL_BANNER.NONE:
      return rings ? S.IncomingCall : '';
    case CALL_BANNER.ACTIVE:
      return MEET_MODEL.isActiveMeet() ? S.DavavaReturnToSharing : S.MinimiseCall;
    case CALL_BANNER.RETURN:
      return S.ReturnToCall;
    case CALL_BANNER.TAKE:
      return S.TakeCall;
    case CALL_BANNER.END:
      return S.EndCall;
    case CALL_BANNER.DECLINE:
      return S.HotkeyName_declineCall;
    case CALL_BANNER.ANSWER: {
      const device = primary && deviceLabelOf(primary.callV2);
      if (device) return deviceText(device, rings);
      return rings ? S.IncomingCall : S.ActiveCall;
    }
    case CALL_BANNER.SPLITSCREEN:
      if (primary && isDialling(primary)) return S.Dialling;
      return rings ? S.IncomingCall : S.CallDuration;
    default:
      return S.StatusUnknown;
  }
}
