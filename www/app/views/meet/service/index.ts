import { templates } from '../../../../templates/templates.g.ts';
import { handleClick } from '../../../core/dom/events.ts';
import { METRICS } from '../../../core/view/metrics.ts';
import { ViewUtils } from '../../../core/view/view-utils.ts';
import type { JSView } from '../../../core/view/view.ts';
import { DAVAVA } from '../../../meet/channels/index.ts';
import { labelBar, onBarPressed } from '../meet-page/bar.ts';
import { NativeRoom } from './native.ts';
import { WebRoom } from './web.ts';

/** The meeting screen for the collaboration service's own meets: the app's bar, and the service's room below it. */
export function showServicePage(view: JSView): void {
  const frame = ViewUtils.initElement(view.container, templates.serviceMeet);
  const room = DAVAVA.useJsSdk() ? new WebRoom(view, frame.stage) : new NativeRoom(view, frame.stage);
  labelBar(view, frame);
  handleClick(frame.bar, () => onBarPressed(view));
  view.handleMessage((message) => {
    if (message.name === 'onToggleMinimised') labelBar(view, frame);
    const isPage = message.name === 'showPage' && !message.type;
    if (isPage && view.open && !METRICS.isSplitScreenWithCall()) view.toggleMinimise(true);
    room.onMessage(message);
  });
}
