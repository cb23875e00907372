import { isDesktopHost, qdToolbar, quendar } from './shell.ts';

/** What stands on the right: a text, a picture, or several to pick one of. */
type RightKind = 0 | 1 | 2 | 3;

/**
 * The shell's bars show what stands in these records when `update` is called. The app draws its own bars: these are
 * for pages that hosts bring.
 */
export const bars = {
  navBar: {
    leftText: '',
    leftFunc: undefined as unknown,
    title: '',
    rightText: '' as string | string[],
    rightImage: undefined as string | string[] | undefined,
    rightFunc: undefined as string | ((index: number) => void) | undefined,
    selected: 0,
    tint: undefined as unknown,
    gradient: undefined as unknown,
    centreImage: undefined as string | undefined,

    update(): void {
      const bar = bars.navBar;
      const [right, kind] = rightSide(bar);
      if (kind < 2) bar.selected = 0;
      quendar().updateNavBar(
        bar.tint,
        bar.leftText,
        bar.title,
        right,
        kind,
        bar.selected,
        textOr(bar.leftFunc, null),
        textOr(bar.rightFunc, null),
        bar.centreImage || '',
        typeof bar.gradient === 'number' ? String(bar.gradient) : textOr(bar.gradient, ''),
      );
    },
    onSelect(index: number): void {
      const bar = bars.navBar;
      bar.selected = index;
      if (typeof bar.rightFunc === 'function') bar.rightFunc(index);
    },
  },

  toolBar: {
    items: [] as (string | { text?: string; image?: string; badge?: string | number })[],
    tint: undefined as unknown,
    isMenu: false,
    style: 1,

    update(): void {
      const { items, isMenu, tint, style } = bars.toolBar;
      const shell = qdToolbar();
      shell.beginUpdate();
      for (const item of items) {
        if (typeof item === 'object') shell.addItem(item.text || '', item.image || '', item.badge || 0);
        else shell.addItem('', String(item), 0);
      }
      if (!isDesktopHost()) shell.setMenu(isMenu);
      shell.endUpdate(tint, style);
    },
    setSelectedIndex: (index: number): void => qdToolbar().setSelected(index),
  },

  /** Shown by other hosts only. */
  tabBar: { items: [] as unknown[], tint: undefined as unknown, update(): void {} },
};

function rightSide({ rightText, rightImage }: typeof bars.navBar): [string, RightKind] {
  if (Array.isArray(rightImage)) return [rightImage.join('|'), 3];
  if (Array.isArray(rightText)) return [rightText.join('|'), 2];
  return rightImage ? [rightImage, 1] : [rightText, 0];
}

function textOr<Other>(value: unknown, other: Other): string | Other {
  return typeof value === 'string' ? value : other;
}
