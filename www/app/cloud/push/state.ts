import { Deferred } from '../../core/deferred.ts';

export const TAG = 'PushHandler';

/** By a token a push service reaches one app on one device. */
export interface Token {
  token: string;
  appId: string;
}

/** The device's tokens and its registration. Nothing is stored: the native part tells the tokens at every start. */
export const push = {
  ordinary: { token: '', appId: '' } as Token,
  /** Apple's second token, for calls. */
  voip: { token: '', appId: '' } as Token,
  teamIdApple: '',
  env: '',
  isAppleVoipV2: false,
  /** Resolved when the device has its token, or has said that it gets none. */
  tokenIsKnown: new Deferred(),
  /** Resolved when the first attempt to set up the cloud's pushes is over, however it went. */
  cloudIsSetUp: new Deferred(),

  isConnected: false,
  /** The softphone wants to be woken for calls. */
  wakesSoftphone: false,
  /** The user has been taken off: nothing may register them again. */
  hasLeft: false,
};
