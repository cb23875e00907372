import * as channels from './channel-requests.ts';
import * as deployment from './deployment.ts';
import { login } from './login.ts';
import * as meets from './meet-requests.ts';
import { DavavaServerTypeEnum } from './state.ts';
import * as token from './token.ts';
import * as voice from './voice.ts';

/** All that the app asks of the collaboration service. */
export const DAVAVASERVICE = {
  DavavaServerTypeEnum,
  login,
  ...deployment,
  ...token,
  ...channels,
  ...meets,
  ...voice,
};
