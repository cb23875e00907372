import { ChatContent } from '../items/chat/chat-content.ts';
import { TONES } from '../calls/sound/tones.ts';
import { CALL_UI } from '../calls/ui/index.ts';
import { facts } from '../core/facts.ts';
import { roof } from '../core/roof.ts';
import { set } from '../server/settings/values.ts';
import { accountFacts } from '../server/user/facts.ts';
import { App } from './app.ts';
import { MODEL } from './model/index.ts';
import { PSP } from '../softphone/index.ts';

/** Fills the slots through which lower floors reach higher ones. */
export function connectFloors(): void {
  Object.assign(facts, accountFacts);
  facts.callCount = () => CALL_UI.getCalls().length;
  facts.callAudioPath = () => (PSP.isActiveCall() ? PSP.getAudioPath() : undefined);
  Object.assign(roof, { App, MODEL, TONES, ChatContent, setSetting: set } satisfies typeof roof);
}
