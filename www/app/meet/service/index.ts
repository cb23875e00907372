import { logout } from '../native/link.ts';
import { clearOpenChat, davavaOpenChat, stopAnalyticsTimer } from '../native/opens.ts';
import * as views from '../native/views.ts';
import * as channels from './channel-requests.ts';
import * as deployment from './deployment.ts';
import { login } from './login.ts';
import * as meets from './meet-requests.ts';
import { DavavaLoginFailReasons, DavavaServerTypeEnum } from './state.ts';
import * as token from './token.ts';
import * as voice from './voice.ts';

/** All that the app asks of the collaboration service. */
export const DAVAVASERVICE = {
  DavavaServerTypeEnum,
  DavavaLoginFailReasons,
  login,
  logout,
  davavaOpenChat,
  clearOpenChat,
  stopAnalyticsTimer,
  ...views,
  ...deployment,
  ...token,
  ...channels,
  ...meets,
  ...voice,
};
