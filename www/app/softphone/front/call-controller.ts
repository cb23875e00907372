const nothing = (): void => {};
const unavailable = () => ({ allowed: false, active: false });

/** What a host's own call screen finds until it brings a controller: nothing can be done. */
export const CALLCONTROLLER = {
  STATE_CHANGE: 'pspcallcontroller-state-change',
  endCall: nothing,
  toggleConference: nothing,
  toggleTransfer: nothing,
  toggleHandoff: nothing,
  toggleMute: nothing,
  toggleHold: nothing,
  toggleVideo: nothing,
  toggleSpeaker: nothing,
  toggleKeypadPopup: nothing,
  toggleKeypadView: nothing,
  sendDtmfTone: nothing,
  getDtmfHistory: nothing,
  getConferenceState: unavailable,
  getTransferState: unavailable,
  getHandoffState: unavailable,
  getMuteState: unavailable,
  getHoldState: unavailable,
  getVideoState: unavailable,
  getSpeakerState: unavailable,
  getKeypadState: unavailable,
};
