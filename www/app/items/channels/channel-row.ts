import type { ChannelRecord } from '../../meet/channels/record.ts';
import { LineContainer } from '../containers/line/line-container.ts';
import { StreamContent } from './stream-content.ts';

/** A channel in a long list: its cover is fetched when the row comes into view. */
export class ChannelRow extends LineContainer<StreamContent> {
  constructor(channel: ChannelRecord) {
    super(new StreamContent(channel));
  }

  override fillImageBlock(): void {
    this.imageBlock!.img.loading = 'lazy';
    super.fillImageBlock();
  }
}
