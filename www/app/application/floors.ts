import { ChatContent } from '../items/chat/chat-content.ts';
import { TONES } from '../calls/sound/tones.ts';
import { CALL_UI } from '../calls/ui/index.ts';
import { facts } from '../core/facts.ts';
import { roof } from '../core/roof.ts';
import { set } from '../server/settings/values.ts';
import { accountFacts } from '../server/user/facts.ts';
import { App } from './app.ts';
import { factoryReset } from './factory-reset.ts';
import { MODEL } from './model/index.ts';
import { PSP } from '../softphone/index.ts';
import { FerrunChatContent } from '../items/chat/cloud/ferrun-chat-content.ts';
import { FerrunStreamContent } from '../items/chat/cloud/ferrun-stream-content.ts';
import { WZ_CHAT_VIEW } from '../views/chat/cloud/host/index.ts';
import { pushTypeDetail } from './requests/notification-actions.ts';
import { useJsSdk } from '../meet/channels/open.ts';
import { MEET_MODEL } from '../meet/channel-meets/index.ts';

/** Fills the slots through which lower floors reach higher ones. */
export function connectFloors(): void {
  Object.assign(facts, accountFacts);
  facts.useJsSdk = useJsSdk;
  facts.isInMeet = MEET_MODEL.isActiveMeet;
  facts.isInServiceMeet = () => MEET_MODEL.isActiveMeet() && MEET_MODEL.meetType() === MEET_MODEL.DAVAVA_MEET;
  facts.callCount = () => CALL_UI.getCalls().length;
  facts.callAudioPath = () => (PSP.isActiveCall() ? PSP.getAudioPath() : undefined);
  Object.assign(roof, {
    App,
    MODEL,
    TONES,
    ChatContent,
    FerrunChatContent,
    FerrunStreamContent,
    WZ_CHAT_VIEW,
    pushTypeDetail,
    factoryReset,
    setSetting: set,
  } satisfies typeof roof);
}
