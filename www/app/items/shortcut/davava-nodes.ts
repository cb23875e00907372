import { sampleSize } from 'es-toolkit';
import { ce, createDiv } from '../../core/dom/elements.ts';
import { handleEvent } from '../../core/dom/events.ts';
import { holdBack } from '../../core/dom/pixels.ts';
import { reportException } from '../../core/namespace.ts';
import { DAVAVA } from '../../meet/channels/index.ts';
import { pictureAddress } from '../../meet/service/picture-address.ts';
import { iconElement, type IconName } from '../../widgets/icon.ts';
import type { ChannelRecord } from '../../meet/channels/record.ts';

/** A team channel's picture, with those of its owner and two members around it. */
export class DavavaNodes {
  readonly channel: ChannelRecord | null;
  readonly nodes: HTMLElement;

  constructor(context: string, type: string, container: HTMLElement, channelId: string) {
    this.channel = DAVAVA.getChannelForID(channelId);
    this.nodes = createDiv(container, 'davava-nodes');
    if (context === 'SHORTCUT' && type === 'STREAM' && this.channel)
      this.fill(this.channel).catch(reportException);
  }

  private async fill({ binder }: ChannelRecord): Promise<void> {
    const members = binder.users;
    const owner = members.find(({ type }) => type === 'BOARD_OWNER');
    const others = members.filter((member) => member !== owner);
    this.addNode('stream-avatar', 'channels', binder.thumbnail_uri);
    const me = await DAVAVA.getMe();
    this.addNode('stream-owner-avatar', 'person', owner?.user?.id === me?.id ? '' : owner?.user?.picture_uri);
    for (const [place, { user }] of sampleSize(others, Math.min(2, others.length)).entries()) {
      this.addNode(
        place === 0 ? 'stream-user-one-avatar' : 'stream-user-two-avatar',
        'person',
        user?.picture_uri,
      );
    }
  }

  private addNode(className: string, standIn: IconName, address = ''): void {
    const node = createDiv(this.nodes, className);
    node.append(iconElement(standIn));
    const source = pictureAddress(address);
    if (!source) return;
    const picture = Object.assign(ce('img', 'user-photo-large', '', node), { alt: '', src: source });
    handleEvent(picture, 'error', () => picture.remove());
    holdBack(picture, () => picture.remove());
  }
}
