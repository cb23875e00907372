import { ERROR, EVENT, refusal, report, sdk } from './sdk.ts';
import { ServiceView } from './service-view.ts';

/** The functions of the native part for meetings. */
export function meetMembers() {
  let meetID: string | undefined;
  let isVoiceBlocked = false;
  let hasVoice = false;
  const view = new ServiceView('davavaMeet', () => setVoice(false));

  function setVoice(isOn: unknown): void {
    if (hasVoice !== isOn) report(isOn ? EVENT.voiceStarted : EVENT.voiceEnded);
    hasVoice = Boolean(isOn);
  }

  function close(event: number, data?: object): void {
    view.close();
    setVoice(false);
    report(event, { meetID, ...data });
  }

  return {
    davavaJoinMeet(id: string): void {
      if (view.isOpen) return;
      meetID = id;
      if (!sdk.token) return close(EVENT.meetFailed, refusal(ERROR.notLinked, 'No account is linked'));
      view.open(`${sdk.server}/web/meet`, () => ({ token: sdk.token, meet: id, isVoiceBlocked }), {
        start_meet() {
          report(EVENT.meetJoined, { meetID });
          report(EVENT.meetShown);
        },
        voice: ({ isOn }) => setVoice(isOn),
        invite_meet: () => report(EVENT.inviteAsked, { meetID }),
        exit_meet: () => close(EVENT.meetLeft),
        end_meet: () => close(EVENT.meetEnded),
        error: ({ error_code: code, error_message }) =>
          close(EVENT.meetFailed, refusal(code === 401 ? ERROR.tokenEnded : code, error_message)),
      });
    },

    davavaOpenCurrentMeet(): void {
      if (view.isOpen) report(EVENT.meetShown);
    },

    blockDavavaVoip(isBlocked: boolean): void {
      isVoiceBlocked = isBlocked;
      view.update();
    },
  };
}
