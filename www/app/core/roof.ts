import type { CALLTHROUGH_HANDLER } from '../calls/dial/callthrough.ts';
import type { PHONE } from '../calls/dial/phone.ts';
import type { Ferrun } from '../cloud/index.ts';
import type { PUSH_HANDLER } from '../cloud/push/index.ts';
import type { WZAUTHMODEL } from '../deploy/cloud-sign-in/index.ts';
import type { applyConfig } from '../deploy/config/apply.ts';
import type { RAYBAUM } from '../e911/index.ts';
import type { DAVAVA } from '../meet/channels/index.ts';
import type { pictureCredentialFor } from '../meet/service/picture-address.ts';
import type { PRESENCE } from '../presence/index.ts';
import type { STATUS } from '../presence/status/index.ts';
import type { SHORTCUTS } from '../shortcuts/index.ts';
import type { PSP } from '../softphone/index.ts';
import type { WEB_RTC } from '../softphone/web/credentials.ts';
import type { App } from '../application/app.ts';
import type { factoryReset } from '../application/factory-reset.ts';
import type { MODEL } from '../application/model/index.ts';
import type { ChatContent } from '../items/chat/chat-content.ts';
import type { TONES } from '../calls/sound/tones.ts';
import type { set } from '../server/settings/values.ts';
import type { FerrunChatContent } from '../items/chat/cloud/ferrun-chat-content.ts';
import type { FerrunStreamContent } from '../items/chat/cloud/ferrun-stream-content.ts';
import type { WZ_CHAT_VIEW } from '../views/chat/cloud/host/index.ts';
import type { pushTypeDetail } from '../application/requests/notification-actions.ts';

/** Modules of higher floors that lower ones have to call. `application/floors.ts` fills it. */
export const roof = {} as {
  /**
   * The members of `App` that belong to the page rather than to the running app, such as requests to show
   * something.
   */
  App: typeof App;
  MODEL: typeof MODEL;
  TONES: typeof TONES;
  /** Conversations are the records of their model, and also items in lists. */
  ChatContent: typeof ChatContent;
  FerrunChatContent: typeof FerrunChatContent;
  FerrunStreamContent: typeof FerrunStreamContent;
  WZ_CHAT_VIEW: typeof WZ_CHAT_VIEW;
  pushTypeDetail: typeof pushTypeDetail;
  factoryReset: typeof factoryReset;
  /** Changes a setting and saves it. */
  setSetting: typeof set;

  // Functions of models that the account and the local data need, although they lie above them.
  applyConfig: typeof applyConfig;
  pictureCredentialFor: typeof pictureCredentialFor;
  CALLTHROUGH_HANDLER: typeof CALLTHROUGH_HANDLER;
  DAVAVA: typeof DAVAVA;
  Ferrun: typeof Ferrun;
  PHONE: typeof PHONE;
  PRESENCE: typeof PRESENCE;
  PSP: typeof PSP;
  PUSH_HANDLER: typeof PUSH_HANDLER;
  RAYBAUM: typeof RAYBAUM;
  SHORTCUTS: typeof SHORTCUTS;
  STATUS: typeof STATUS;
  WEB_RTC: typeof WEB_RTC;
  WZAUTHMODEL: typeof WZAUTHMODEL;
};
