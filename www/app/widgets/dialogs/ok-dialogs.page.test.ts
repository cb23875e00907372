import { connectFloors } from '../../application/floors.ts';
import '../../../styles/app.css';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { en } from '../../../lang/en.ts';
import { build } from '../../core/build.ts';
import { Deferred } from '../../core/deferred.ts';
import { createDiv } from '../../core/dom/elements.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { activeOverlays, closeOverlay } from '../../core/view/overlays.ts';
import { roof } from '../../core/roof.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { user } from '../../server/user/state.ts';
import { dialogBase } from './dialog-base.ts';
import { DialogUtils } from './dialog-utils.ts';

const { showToast, autoDismissToast, extendedDismissToast } = DialogUtils;
const dialogs = () => document.querySelectorAll('dialog').length;
const notices = () => Array.from(document.querySelectorAll('.toast-dlg'), ({ textContent }) => textContent);
const sounds: string[] = [];
/** In ms: for a notice that a press has to reach, however busy the machine is. */
const LONG = 600_000;

beforeAll(() => {
  Object.assign(Locale, en);
  Object.assign(kivo.v, { w: innerWidth, h: innerHeight });
  kivo.playSound = (file, _type, _volume, loop) => sounds.push(`${file}${loop ? ' again and again' : ''}`);
  kivo.stopSound = (sound) => sounds.push(`stop ${sound}`);
  roof.TONES = {
    toneType: { Busy: 'busytone', Invalid: 'invalid', Ringback: 'ringback' },
    getTone: (type) => (type === 'busytone' ? 'busy.wav' : undefined),
  } as typeof roof.TONES;
});
beforeEach(() => {
  sounds.length = 0;
  // What the test opens then counts as opened by the user.
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
});
afterEach(() => {
  vi.useRealTimers();
  closeOverlay('all');
  expect([dialogs(), notices(), activeOverlays]).toEqual([0, [], {}]);
});

test('an equal toast is not shown twice, one with another tone is another', () => {
  const first = showToast('Busy', 'Call');
  expect(showToast('Busy', 'Call')).toMatchObject({ newToast: false, dialog: first.dialog });
  expect(showToast('Busy', 'Call', { tone: 'busytone' }).newToast).toBe(true);
  expect(showToast('', '')).toMatchObject({ newToast: false, dialog: undefined });
  expect([dialogs(), first.currentToasts.size]).toEqual([2, 2]);
});

test.each([
  ['Return', () => userEvent.keyboard('{Enter}')],
  ['Escape', () => userEvent.keyboard('{Escape}')],
  ['a tap', () => userEvent.click(document.querySelector('.button-wrapper')!)],
  ['the app', () => closeOverlay('dialog')],
])('closed by %s, a toast ends its tone and says so once', async (_name, close) => {
  const onClose = vi.fn();
  showToast('Busy', 'Call', { tone: 'busytone', onClose });
  expect(sounds).toEqual(['busy.wav again and again']);
  await close();
  expect([sounds.length, onClose.mock.calls.length, dialogs()]).toEqual([2, 1, 0]);
});

test('closed by the program, a toast reports nothing', () => {
  const onClose = vi.fn();
  showToast('Busy', 'Call', { tone: 'busytone', onClose });
  DialogUtils.closeToast();
  DialogUtils.closeToast();
  expect([sounds.length, onClose.mock.calls.length, dialogs()]).toEqual([2, 0, 0]);
});

test("a desk phone's busy tone comes every second on Windows", () => {
  vi.useFakeTimers();
  Object.assign(build, { browser: false, win10: true });
  kivo.app = {} as typeof kivo.app;
  showToast('Busy', 'Call', { tone: 'busytone', tags: { call: true } });
  vi.advanceTimersByTime(3500);
  expect(sounds).toEqual(['busy.wav', 'busy.wav', 'busy.wav']);
  DialogUtils.closeToast();
  Object.assign(build, { browser: true, win10: false });
});

test('short notices aren’t repeated, and close with the first one or by a tap', async () => {
  vi.useFakeTimers();
  for (const text of ['a', 'b', 'c']) {
    autoDismissToast(text);
    vi.advanceTimersByTime(500);
  }
  autoDismissToast('c');
  expect(notices()).toEqual(['a', 'b', 'c']);
  expect(activeOverlays.toast).toHaveLength(3);
  vi.advanceTimersByTime(500);
  expect(notices()).toEqual([]);

  vi.useRealTimers();
  autoDismissToast('d', LONG);
  extendedDismissToast('stays', createDiv(null, '', '!'), LONG);
  await userEvent.click(document.querySelector('.toast-dlg')!);
  expect(notices()).toEqual(['stays!']);
});

test('a notice stays over a dialog that opens, and after it, and can be pressed; a toast closes it', async () => {
  extendedDismissToast('Dialling', null, LONG);
  const dialog = new dialogBase('Dialog', 1);
  await expect.poll(notices).toEqual(['Dialling']);
  autoDismissToast('Copied', LONG);
  await userEvent.click(document.querySelector('.auto-dismiss-toast-outer .toast-dlg')!);
  expect(notices()).toEqual(['Dialling']);
  dialog.dismiss();
  expect(notices()).toEqual(['Dialling']);
  expect(document.querySelector('.toast-stack')!.matches(':popover-open')).toBe(true);
  showToast('Busy', 'Call');
  expect(notices()).toEqual([]);
});

test('in a small window, short notices leave the buttons and fields at its lower edge free', async () => {
  const usual = [innerWidth, innerHeight] as const;
  await page.viewport(683, 384);
  const layout = createDiv(document.body, 'static-layout');
  autoDismissToast('Copied', LONG);
  const { bottom } = document.querySelector('.toast-dlg')!.getBoundingClientRect();
  expect(bottom).toBeLessThan(innerHeight / 2);
  closeOverlay('toast');
  layout.remove();
  await page.viewport(...usual);
});

test('Return answers the dialog in front: one that a button has opened, and then the one below', async () => {
  const closed: string[] = [];
  const show = (text: string, then?: () => void) =>
    showToast(text, 'Error', {
      onClose: () => {
        closed.push(text);
        then?.();
      },
    });
  show('below');
  show('above', () => show('next'));
  await userEvent.keyboard('{Enter}{Enter}{Enter}');
  expect([closed, dialogs()]).toEqual([['above', 'next', 'below'], 0]);
});

test('a confirmation settles with its button', async () => {
  const [yes, no] = [new Deferred(), new Deferred()];
  DialogUtils.confirmationToast('Sure?', 'Sure', yes);
  await userEvent.keyboard('{Enter}');
  DialogUtils.confirmationToast('Sure?', 'Sure', no);
  no.promise.catch(() => {});
  await userEvent.keyboard('{Escape}');
  expect([yes.state, no.state, dialogs()]).toEqual(['fulfilled', 'rejected', 0]);
});

test('the emergency warning comes to those who must have it, until they tick it off', async () => {
  vi.spyOn(SETTINGS, 'save').mockReturnValue(undefined as never);
  DialogUtils.showE911Warning();
  expect(dialogs()).toBe(0);
  connectFloors();
  user.account = { e911WarningFlags: 1 } as never;
  DialogUtils.showE911Warning();
  expect(document.querySelector('.popup-text')!.textContent).toBe(Locale.S.E911Warning);
  const box = document.querySelector<HTMLInputElement>('dialog input')!;
  const flag = () => SETTINGS.get(DialogUtils.DO_NOT_SHOW_WARNING_POPUP_FLAG);
  await userEvent.click(box);
  expect([box.checked, flag()]).toEqual([true, true]);
  await userEvent.click(box);
  expect([box.checked, flag()]).toEqual([false, false]);
});
