import { send, type Message } from '../../../core/bus.ts';
import { kivo } from '../../../core/kivo.ts';
import { nullFunc } from '../../../core/namespace.ts';
import { slots } from '../../../core/slots.ts';
import type { JSView } from '../../../core/view/view.ts';
import { MEET_MODEL } from '../../../meet/channel-meets/index.ts';
import { DAVAVA } from '../../../meet/channels/index.ts';
import { DAVAVASERVICE } from '../../../meet/service/index.ts';
import type { OverNativeView } from '../../main/native/native-regions.ts';
import { inviteToMeet } from './invite.ts';
import { ServiceRoom } from './room.ts';

const VIEW = 'davavaMeet';

const tellChange = () => send('nativeUiChange');

/** The room in the native SDK's view, which shows through the stage. */
export class NativeRoom extends ServiceRoom {
  private readonly screen: JSView & OverNativeView;

  constructor(screen: JSView, stage: HTMLElement) {
    super();
    const getNativeTop = () => stage.getBoundingClientRect().top;
    const getBlockedAreas = () => [{ l: 0, t: 0, w: kivo.v.w, h: getNativeTop() }];
    this.screen = Object.assign(screen, { getNativeTop, getBlockedAreas });
  }

  override onMessage(message: Message): void {
    switch (message.name) {
      case 'onToggleMinimised':
        return this.followScreen();
      case 'wspConnectionLost':
        if (message.action !== 'closeDavavaMeet' || !this.meetId) return;
        MEET_MODEL.leaveMeet(this.meetId, true).catch(nullFunc);
        return this.close();
      case 'davavaMeetAddParticipants':
        return void inviteToMeet(this.screen, message.currentMeet.meetId);
      default:
        return super.onMessage(message);
    }
  }

  protected setUp(): void {
    DAVAVASERVICE.addDavavaPlugin(VIEW, DAVAVA.getOpenChannels().size);
    this.screen.isNativeUiShowing = true;
    // The form that has started the meeting is gone by then, so the channel lies below it.
    send('removePageByType', { view: 'davavazebmeet', delay: false });
    this.followScreen();
  }

  protected tearDown(): void {
    DAVAVASERVICE.removeDavavaPlugin(VIEW);
    this.screen.isNativeUiShowing = false;
    tellChange();
  }

  private followScreen(): void {
    if (!this.meetId) return;
    const isInFront = !this.screen.minimised;
    if (isInFront) slots.PLATFORM_PLUGIN?.davavaOpenCurrentMeet();
    kivo.showPluginUI('zamPlugin', VIEW, isInFront);
    tellChange();
  }
}
