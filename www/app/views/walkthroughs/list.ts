import { ce } from '../../core/dom/elements.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import type { JSView } from '../../core/view/view.ts';
import { Chooser } from '../../widgets/dialogs/chooser.ts';
import { iconElement } from '../../widgets/icon.ts';
import { stdHeader } from '../header/std-header.ts';
import { drawEmptyPage } from '../parts/empty-page.ts';
import { WALKTHROUGHS } from './registry.ts';

/** The walkthroughs, to be seen again. */
export function viewwalkthroughs(view: JSView): void {
  LOG.i('App', 'User navigated to Walkthroughs page');
  const { container } = stdHeader(view, { title: Locale.S.Walkthroughs });
  const all = WALKTHROUGHS.getList();
  if (all.length === 0) return drawEmptyPage(container, 'news', Locale.S.NoWalkthroughs, '');
  const chooser = new Chooser(ce('ul', 'wt-list', '', container), all);
  chooser.el.ariaLabel = Locale.S.Walkthroughs;
  chooser.alwaysSelect = true;
  chooser.itemRenderFunc = (row, walkthrough) => row.append(iconElement('news'), walkthrough.getName());
  chooser.selectHandler = (index) => WALKTHROUGHS.show(all[index]!.key, { transition: true, review: true });
  chooser.fill('vrl-li');
}
