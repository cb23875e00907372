import { ERROR, EVENT, refusal, report, sdk } from './sdk.ts';
import { ServiceView } from './service-view.ts';

const STARTS_MEET = 3;

/** The functions of the native part for channels. */
export function channelMembers() {
  const view = new ServiceView('davava');

  function davavaOpenChat(binderId: string, mode: number): void {
    const tell = (event: number) => () => report(event, { binderId });
    const fail = (code: unknown, message: unknown) =>
      report(EVENT.channelFailed, { binderId, ...refusal(code, message) });
    if (!sdk.token) return fail(ERROR.notLinked, 'No account is linked');
    view.open(`${sdk.server}/web/channel`, () => ({ token: sdk.token, binder: binderId, isNative: true }), {
      start_chat() {
        report(EVENT.headerHeight, { headerHeight: 0, headerHeightFromTop: 0 });
        // The SDK means the channel that it was asked for last.
        report(EVENT.channelOpened, {});
        if (mode === STARTS_MEET) report(EVENT.meetAsked, { binderId });
      },
      invalid_token: () => fail(ERROR.tokenEnded, 'The token has ended'),
      error: ({ error_code, error_message }) => fail(error_code, error_message),
      invite_member: tell(EVENT.settingsAsked),
      request_meet: tell(EVENT.meetAsked),
      request_details: tell(EVENT.detailsAsked),
      close: tell(EVENT.channelClosed),
    });
  }

  return { davavaOpenChat };
}
