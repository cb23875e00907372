import { templates } from '../../../../templates/templates.g.ts';
import { CALLS } from '../../../calls/index.ts';
import { unattended } from '../../../calls/ui/actions/selection.ts';
import { CALL_BANNER, CALL_VIEW } from '../../../calls/ui/constants.ts';
import { CALL_UI } from '../../../calls/ui/index.ts';
import { build } from '../../../core/build.ts';
import { dispatch, type Handlers } from '../../../core/bus.ts';
import { initElement } from '../../../core/dom/frames.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { slots } from '../../../core/slots.ts';
import { alt } from '../../../core/tracing/usage-metrics.ts';
import { isTrue } from '../../../core/utils/records.ts';
import { FULLSCREEN } from '../../../core/view/fullscreen.ts';
import type { JSView } from '../../../core/view/view.ts';
import { DAVAVA } from '../../../meet/channels/index.ts';
import { USER } from '../../../server/user/index.ts';
import { tellFailure, tellTransferFailed } from '../../../softphone/front/dial.ts';
import { PSP } from '../../../softphone/index.ts';
import { usualButtons } from './button-sets.ts';
import { floater } from './floater.ts';
import { logQuality } from './quality-log.ts';
import { InCallScreen } from './screen.ts';

export function viewinCall(view: JSView): void {
  const frame = initElement(view.container, templates.inCall);
  runCallScreen(new InCallScreen(view, { frame, buttons: usualButtons }));
}

/** Connects a call's screen to its messages. Those in `further` are handled after the screen's own. */
export function runCallScreen(screen: InCallScreen, further: Handlers = {}): void {
  CALL_UI.onKeypadBtnClick = (anchor) => screen.toggleKeypad(anchor);
  const handlers = { ...callMessages(screen), ...layoutMessages(screen), ...hostMessages(screen) };
  screen.view.handleMessage((message) => {
    dispatch(message, handlers);
    dispatch(message, further);
  });
  if (CALL_UI.lastUIMsg) screen.take(CALL_UI.lastUIMsg);
}

function callMessages(screen: InCallScreen): Handlers {
  const { controls, video, proximity } = screen;
  const onLive = () => {
    video.makeRoom();
    video.layer.create();
    proximity.update();
    kivo.disableSleep(1);
  };
  const bySoftphone: Partial<Record<string, () => void>> = {
    activeCall: onLive,
    liveCall: onLive,
    callEnded() {
      proximity.update();
      // The device stays awake while another call goes on.
      if (!PSP.isActiveCall()) kivo.disableSleep(0);
      video.block(false);
    },
    callSendingDtmf: () => controls.update(),
    callDtmfSent: () => controls.update(),
    callRequestVideo: () => video.onRequest(),
    pspVideoTapped: () => video.onTap(),
    transferFailed: tellTransferFailed,
    conferenceFailed: () => tellFailure(Locale.S.ConferenceStartFailed, Locale.S.CallError),
  };
  return {
    callUiEvent: (event) => screen.take(event),
    psp: ({ type = '' }) => bySoftphone[type]?.(),
    pspCallUpdated: () => screen.rows.updateSecureState(),
    callModelEvent(event) {
      const { type, callV2, localAudioStats, remoteAudioStats } = event;
      if (type === 'callStatsUpdated') logQuality(callV2?.pspCallId, localAudioStats, remoteAudioStats);
      if (type !== 'mediaStateChanged') return;
      if (event.videoChanged) video.onState(event.videoState ?? 0);
      if (!event.audioChanged) return;
      screen.onMedia();
      slots.FLOATER?.sendButtonStates();
    },
    adhocMeetingCreationSuccessful({ inCallMeeting }) {
      if (inCallMeeting && screen.call) controls.lock(screen.call, 'adhoc');
    },
    setProximityMonitoring: ({ state }) => proximity.update(Boolean(state)),
    setProximityDisallowed: ({ view, state }) => proximity.disallow(view, state),
    unload: () => screen.reset(),
  };
}

function layoutMessages(screen: InCallScreen): Handlers {
  const { banner, video } = screen;
  const leaveFullScreen = () => FULLSCREEN.setFullscreen(false);
  const onSize = () => {
    banner.followLayout();
    video.layer.resize();
  };
  return {
    modeChanged: onSize,
    resize: onSize,
    fullscreenChanged: () => video.layer.resize(),
    overlays: () => video.refresh(),
    display() {
      if (screen.view.open) kivo.logCheckpoint(alt.checkpoint.ViewInCall);
      video.refresh();
    },
    onToggleMinimised: () => screen.onMinimised(),
    showPage: leaveFullScreen,
    showSubPage: leaveFullScreen,
    showStreamPage: leaveFullScreen,
    toggleCallMinimise: () => CALL_UI.showView(CALL_VIEW.ACTIVE),
    meetViewShowing() {
      if (CALLS.currentCalls.length === 0) return;
      CALL_UI.leaveCallScreen();
      banner.show(CALL_BANNER.RETURN);
    },
  };
}

/** Messages from hot keys, headsets, and windows that the host draws. */
function hostMessages(screen: InCallScreen): Handlers {
  const { controls, video, banner } = screen;
  return {
    endCurrentCTICall: () => screen.endFromOutside(),
    handoffBtnClick: controls.actions.handoff,
    acceptInboundCallPage({ isHotkey }) {
      // A call on the ringing screen is answered there.
      if (CALL_UI.currentView === CALL_VIEW.INCOMING && !build.ios) return;
      if (screen.primary?.fAnswer) controls.answer(isHotkey ? undefined : USER.activeSipPhoneDest);
    },
    hotkeyKeypadAdd: () => screen.call && screen.keypad.openByHotkey(controls.buttons.elementOf('keypad')),
    WPcallmuted: ({ value }) => build.ios && unattended(CALL_UI.doToggleMute(screen.call, isTrue(value))),
    appBackgrounded: () => floater()?.backgrounded(true),
    appForegrounded: () => floater()?.backgrounded(false),
    appPaused: () => build.android && video.suspend('enableVideoOnForeground'),
    appResumed: () => video.refresh(),
    inUseCameraUnplugged: ({ cameraToSelect }) => video.onCameraUnplugged(cameraToSelect),
    getActiveCallStartedTime() {
      const started = banner.timer.getStartTime();
      if (started && !DAVAVA.useJsSdk()) {
        slots.PLATFORM_PLUGIN?.sendCallStartedTimeToDavavaMeet(started);
      }
    },
  };
}
