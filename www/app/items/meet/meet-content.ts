import { kivo } from '../../core/kivo.ts';
import { nullFunc } from '../../core/namespace.ts';
import { MEET_MODEL } from '../../meet/channel-meets/index.ts';
import { pictureAddress } from '../../meet/service/picture-address.ts';
import type { ButtonDisplayInformation, ItemImage } from '../records.ts';
import { MeetingContent } from './meeting-content.ts';

/** A channel's meet. Choosing its row opens nothing: the button joins. */
export class MeetContent extends MeetingContent {
  override getContainerClasses(): string {
    return 'meet-item';
  }
  override getImageClass(): string {
    return 'meet-img-overlay';
  }
  override getImageUrl(): Promise<ItemImage> {
    return Promise.resolve(pictureAddress(this.item.channelImage) || 'channels');
  }
  override acceptInvite(): Promise<unknown> {
    return MEET_MODEL.joinMeet(this.meetId);
  }

  override getButtonDisplayInformation(): ButtonDisplayInformation {
    const text = this.getButtonContent();
    if (MEET_MODEL.isMeetActiveMeet(this.meetId) && MEET_MODEL.meetType() === MEET_MODEL.ZEB_MEET) {
      kivo.app.meetView?.toggleMinimise(false);
      return { enabled: true, text, spinner: false };
    }
    const enabled = MEET_MODEL.ExternalBrowserMeets;
    return { enabled, text, spinner: !enabled && !MEET_MODEL.isActiveMeet(), promise: this.acceptInvite() };
  }

  /** Only a meet that runs outside the app is ended from its row: here, nothing else could end it. */
  override shouldMeetEnd(): boolean {
    const isOutside = MEET_MODEL.ExternalBrowserMeets && MEET_MODEL.meetType() === MEET_MODEL.DAVAVA_MEET;
    return isOutside && this.item.leader === true;
  }
  endMeet(): void {
    MEET_MODEL.endMeet(this.meetId).catch(nullFunc);
  }
}
