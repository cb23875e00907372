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

/** What the floors below call above themselves, besides `kivo.app`. `setup.ts` fills it. */
export const roof = {} as {
  /** What belongs to the page rather than to the running app, such as requests to show something. */
  App: typeof App;
  MODEL: typeof MODEL;
  TONES: typeof TONES;
  /** Conversations are their model's records, and items too. */
  ChatContent: typeof ChatContent;
  FerrunChatContent: typeof FerrunChatContent;
  FerrunStreamContent: typeof FerrunStreamContent;
  WZ_CHAT_VIEW: typeof WZ_CHAT_VIEW;
  pushTypeDetail: typeof pushTypeDetail;
  factoryReset: typeof factoryReset;
  /** Changes a setting and saves it. */
  setSetting: typeof set;
};
