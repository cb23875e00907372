import { DAVAVA } from '../../meet/channels/index.ts';
import { newestFirst, type CategoryRecord, type ChannelRecord } from '../../meet/channels/record.ts';
import { BaseContentInterface } from '../base.ts';

const MOST_COVERS = 5;

/** One of the categories into which the user sorts their channels. */
export class CategoryContent extends BaseContentInterface {
  declare item: CategoryRecord;

  constructor(record: CategoryRecord) {
    super();
    this.item = record;
  }

  override updateContent(record: CategoryRecord): null {
    this.item = record;
    return null;
  }

  get categoryName(): string {
    return this.item.name;
  }
  getItem(): CategoryRecord {
    return this.item;
  }

  override getFirstLinePrimaryContent(): string {
    return this.categoryName;
  }
  override getFirstLinePrimaryContentClasses(): string {
    return 'davava-category-element-full-width';
  }
  override doesNotRequireImageBlock(): boolean {
    return true;
  }

  override async getCategoryName(): Promise<string> {
    return (
      this.categoryName ||
      ((await DAVAVA.getCategoryList()).find(({ id }) => id === this.item.id)?.name ?? '')
    );
  }

  /** The category's newest channels, whose covers it shows. */
  override async getStreamIcons(count = MOST_COVERS): Promise<ChannelRecord[]> {
    const [channels, me] = await Promise.all([
      DAVAVA.getChannelList(),
      DAVAVA.getMe().catch(() => undefined),
    ]);
    const own = channels.filter(({ category }) => category === this.item.id);
    return newestFirst(own, me).slice(0, Math.max(0, Math.min(count, MOST_COVERS)));
  }
}
