import { templates } from '../../../templates/templates.g.ts';
import { kivo } from '../../core/kivo.ts';
import { sizeAreas } from '../../core/view/layout.ts';
import { ViewUtils } from '../../core/view/view-utils.ts';
import { PATIENCE } from '../../deploy/login/way-back.ts';
import { deployuSpinner } from './pages/spinner.ts';

/** Shows that the app looks for its server, before it has a view. The returned function takes that away. */
export function showConnecting(): () => void {
  const area = ViewUtils.mainDiv!;
  sizeAreas();
  const { pagerCont } = ViewUtils.initElement(area, templates.deployu);
  const { optional } = new deployuSpinner(pagerCont, () => kivo.app.restart());
  const timer = setTimeout(() => {
    for (const name of ['spinnerTrouble', 'spinnerRetry'] as const) optional.get(name)!.hidden = false;
  }, PATIENCE);
  return () => {
    clearTimeout(timer);
    area.replaceChildren();
  };
}
