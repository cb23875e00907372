import '../../../styles/app.css';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ce, createDiv } from '../../core/dom/elements.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { openModal, removeFromTop, showOnTop } from '../../widgets/layers.ts';
import { closeTopLayer } from './pages/back.ts';
import { RingingArea } from './ringing-area.ts';

test('a call that rings over a dialog has menus that can be pressed, and the way back spares the dialog below', async () => {
  const [onEscape, onMenu] = [vi.fn(), vi.fn()];
  const place = ce('dialog', '', '', document.body);
  place.append(ce('button', '', 'Accept'));
  const dialog = openModal('', onEscape);
  const ringing = new RingingArea(place);
  ringing.show(true);

  const menu = createDiv(null, '');
  ce('button', '', 'Other phone', menu).addEventListener('click', onMenu);
  showOnTop(menu, () => removeFromTop(menu));
  await userEvent.click(menu.firstElementChild!, { timeout: 5000 });
  expect(onMenu).toHaveBeenCalledOnce();
  expect([closeTopLayer(), onEscape.mock.calls]).toEqual([true, []]);

  const notice = createDiv(null, '', 'Somebody writes');
  showOnTop(notice, 'stay');
  ringing.hide();
  expect([menu.isConnected, notice.checkVisibility()]).toEqual([false, true]);
  closeTopLayer();
  expect(onEscape).toHaveBeenCalledOnce();
  dialog.close();
});

test('a dialled call takes the focus from what it may cover, and from nobody who types', () => {
  const { STATIC_LAYOUT } = METRICS;
  METRICS.STATIC_LAYOUT = true;
  const place = ce('dialog', '', '', document.body);
  const ringing = new RingingArea(place);
  const focusAfter = (from: HTMLElement) => {
    from.focus();
    ringing.show(false);
    const { activeElement } = document;
    ringing.hide();
    return activeElement;
  };
  expect(focusAfter(ce('button', '', 'Call', document.body))).toBe(place);
  const field = ce('input', '', '', document.body);
  expect(focusAfter(field)).toBe(field);
  METRICS.STATIC_LAYOUT = STATIC_LAYOUT;
});
