import { sampleSize } from 'es-toolkit';
import { ce, createDiv } from '../../core/dom/elements.ts';
import { handleEvent } from '../../core/dom/events.ts';
import { reportException } from '../../core/namespace.ts';
import { neighbours, type Channel } from '../../neighbours.ts';
import { iconElement, type IconName } from '../../widgets/icon.ts';

interface Member {
  type?: string;
  user?: { id?: string; picture_uri?: string };
}

/** The service's token opens its own pictures, and goes to no other host. */
export function withToken(address: string, service: string | undefined, token: string | undefined): string {
  if (!URL.canParse(address) || !/^https?:/i.test(address)) return '';
  const url = new URL(address);
  const isOwn = service && URL.canParse(service) && new URL(service).origin === url.origin;
  if (isOwn && token) url.searchParams.set('access_token', token);
  return url.href;
}

/** A team channel's picture, with those of its owner and two members around it. */
export class DavavaNodes {
  readonly channel: Channel | undefined;
  readonly nodes: HTMLElement;

  constructor(context: string, type: string, container: HTMLElement, channelId: string) {
    this.channel = neighbours.DAVAVA?.getChannelForID(channelId);
    this.nodes = createDiv(container, 'davava-nodes');
    if (context === 'SHORTCUT' && type === 'STREAM' && this.channel)
      this.fill(this.channel).catch(reportException);
  }

  private async fill({ binder }: Channel): Promise<void> {
    const members: Member[] = binder.users ?? [];
    const owner = members.find(({ type }) => type === 'BOARD_OWNER');
    const others = members.filter((member) => member !== owner);
    this.addNode('stream-avatar', 'channels', binder.thumbnail_uri);
    const me = await neighbours.DAVAVA?.getMe();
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
    const { DAVAVA, DAVAVASERVICE } = neighbours;
    const node = createDiv(this.nodes, className);
    node.append(iconElement(standIn));
    const source = withToken(address, DAVAVA?.getApiUrl(), DAVAVASERVICE?.oauthKey());
    if (!source) return;
    const picture = Object.assign(ce('img', 'user-photo-large', '', node), { alt: '', src: source });
    handleEvent(picture, 'error', () => picture.remove());
  }
}
