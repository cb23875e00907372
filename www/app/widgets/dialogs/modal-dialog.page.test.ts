import '../../../styles/app.css';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { en } from '../../../lang/en.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { activeOverlays, closeOverlay } from '../../core/view/overlays.ts';
import type { JSView } from '../../core/view/view.ts';
import { ModalDialog } from './modal-dialog.ts';

let modal: ModalDialog | undefined;
const ended = vi.fn();

beforeAll(() => {
  Object.assign(Locale, en);
  kivo.app = { mainView: null } as typeof kivo.app;
  Object.assign(globalThis, {
    viewmodaltest(view: JSView, init: { modal: ModalDialog }) {
      modal = init.modal;
      view.container.append('Choose a colleague');
      view.handleMessage(({ name }) => name === 'unload' && ended());
    },
  });
});
afterEach(() => {
  closeOverlay('all');
  ended.mockClear();
  expect([document.querySelector('dialog'), activeOverlays]).toEqual([null, {}]);
});

const close = () => userEvent.click(document.querySelector('.modal-close')!);
const beside = () => userEvent.click(document.querySelector('dialog')!, { position: { x: 5, y: 5 } });

test.each([
  ['the view, when it is done', () => modal!.dismiss(true), 'resolved'],
  ['the app', () => closeOverlay('dialog'), 'resolved'],
  ['the close button', close, 'rejected'],
  ['a tap beside the box', beside, 'rejected'],
  ['Escape', () => userEvent.keyboard('{Escape}'), 'rejected'],
])('closed by %s, it reports that and ends its view', async (_name, leave, expected) => {
  const dialog = new ModalDialog('Transfer');
  dialog.loadView('modaltest');
  await leave();
  const end = dialog.dismissed().then(
    () => 'resolved',
    () => 'rejected',
  );
  expect([await end, ended.mock.calls.length]).toEqual([expected, 1]);
});

test('without a way out, only the view closes it; the back button is its own', async () => {
  const dialog = new ModalDialog('New password', { disableBackDrop: true, hideCloseBtn: true });
  const goBack = vi.fn();
  dialog.setBackButton(true, goBack);
  await beside();
  await userEvent.keyboard('{Escape}{Escape}{Escape}');
  await userEvent.click(document.querySelector('.modal-back-button')!);
  expect([goBack.mock.calls.length, document.querySelector('.modal-close')!.checkVisibility()]).toEqual([
    1,
    false,
  ]);
  expect(document.querySelector('dialog')!.open).toBe(true);
  dialog.dismiss(true);
});
