import '../../styles/app.css';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { middleOf, mouse, touch } from '../../../test/fingers.ts';
import { ce } from '../core/dom/elements.ts';
import { kivo } from '../core/kivo.ts';
import { activeOverlays, closeOverlay } from '../core/view/overlays.ts';
import { startGestures } from '../core/input/recogniser.ts';
import { button, buttonTable, type ButtonEvent } from './button.ts';
import { customButtonTable } from './custom-button.ts';
import { FlexButtonRow } from './flex-button.ts';
import { CustomButtonWithPopup } from './menus/popup-button.ts';
import { handlePress } from './press.ts';

const heard = vi.fn();
const heardAll = () => heard.mock.calls.splice(0).flat();
const item = () => document.querySelector<HTMLElement>('[role=menuitem]');

beforeAll(() => {
  Object.assign(kivo.v, { w: innerWidth, h: innerHeight });
  startGestures(document.body);
});
beforeEach(() => {
  document.body.replaceChildren();
  heard.mockClear();
});
afterEach(() => {
  closeOverlay('all');
  expect(activeOverlays).toEqual({});
});

test('a button runs its callback while it is enabled; its label is text', async () => {
  const label = `<b>"${'ab '.repeat(2000)}`;
  const made = new button(label, 'call', document.body, () => heard('pressed'), true);
  expect(made.content.textContent).toBe(label);
  await userEvent.click(made.wrapper, { position: { x: 5, y: 5 } });
  await userEvent.keyboard('{Enter}');
  expect(heardAll()).toEqual(['pressed', 'pressed']);
  made.enable(false);
  await userEvent.click(made.wrapper, { position: { x: 5, y: 5 }, force: true });
  expect([heardAll(), made.wrapper.classList.contains('highlight')]).toEqual([[], false]);
  made.enable(true);
  expect(made.wrapper.classList.contains('highlight')).toBe(true);
});

test('a tap suppresses the click that follows it, unless that is to send a form', () => {
  const suppresses = (type: 'button' | 'submit') => {
    const made = new button('Save', null, document.body);
    made.wrapper.type = type;
    const preventDefault = vi.fn();
    made.onClick({ gesture: { preventDefault } } as unknown as ButtonEvent);
    return preventDefault.mock.calls.length > 0;
  };
  expect([suppresses('button'), suppresses('submit')]).toEqual([true, false]);
});

test('a busy button keeps its spinner until its owner is done, whatever else changes', () => {
  const made = new button('Save', 'call', document.body, () => heard('pressed'));
  made.setBusy(true);
  made.enable(true);
  made.onClick();
  const { wrapper, content } = made;
  expect([wrapper.disabled, wrapper.ariaLabel, content.querySelector('.icon')]).toEqual([true, 'Save', null]);
  made.setBusy(false);
  made.onClick();
  expect([wrapper.ariaLabel, content.textContent, heardAll()]).toEqual([null, 'Save', ['pressed']]);
  expect(content.querySelector('.icon')).not.toBeNull();
});

test('a disabled button doesn’t show its owner’s colours', () => {
  const made = new button('Remove', null, document.body);
  const plain = getComputedStyle(made.wrapper).color;
  made.wrapper.style.transition = 'none';
  made.setStyle('rgb(1, 2, 3)', 'rgb(4, 5, 6)');
  const { style } = { style: getComputedStyle(made.wrapper) };
  expect([style.backgroundColor, style.color]).toEqual(['rgb(1, 2, 3)', 'rgb(4, 5, 6)']);
  made.enable(false);
  expect([style.backgroundColor, style.color]).toEqual(['rgb(204, 204, 205)', 'rgb(244, 244, 244)']);
  made.enable(true);
  made.setStyle();
  expect(style.color).toBe(plain);
});

test('a long press leaves a disabled button alone', async () => {
  const made = ce('button', '', 'Play', document.body);
  handlePress(made, () => heard('played'));
  const gestures = vi.fn();
  for (const name of ['hold', 'release']) document.body.addEventListener(name, () => gestures(name));
  for (const isDisabled of [true, false]) {
    made.disabled = isDisabled;
    gestures.mockClear();
    await touch('touchStart', middleOf(made));
    await expect.poll(() => gestures.mock.calls).toEqual([['hold']]);
    await touch('touchEnd');
    await expect.poll(() => gestures.mock.calls).toEqual([['hold'], ['release']]);
    expect(heardAll()).toEqual(isDisabled ? [] : ['played']);
  }
});

test('tables have columns of equal width, or of the given ratios', () => {
  const table = new buttonTable(2, document.body);
  table.addButton('Across', null, undefined, 2);
  const widths = (element: HTMLElement) =>
    Array.from(element.querySelectorAll('col'), ({ style }) => Number.parseFloat(style.width));
  expect([widths(table.table), table.currentRow.cells[0]!.colSpan]).toEqual([[50, 50], 2]);
  table.clearButtons();
  expect([widths(table.table), table.table.rows.length, table.currentRow.cells.length]).toEqual([[], 1, 0]);
  expect(widths(new customButtonTable([2, 1], document.body).table)).toEqual([
    expect.closeTo(66.67, 1),
    expect.closeTo(33.33, 1),
  ]);
});

test('a button with other choices: a press runs it, the caret, a hold and the arrow key open them', async () => {
  const list = [{ label: 'Mobile', disabled: false, func: () => heard('mobile') }];
  const made = new CustomButtonWithPopup(document.body, () => heard('answer'), 'Answer', { popup: { list } });
  await userEvent.click(made.wrapper, { position: { x: 3, y: 3 } });
  await userEvent.click(made.caret!.el);
  await userEvent.click(item()!);
  expect([heardAll(), item(), made.popup]).toEqual([['answer', 'mobile'], null, undefined]);

  made.wrapper.focus();
  await userEvent.keyboard('{ArrowDown}');
  expect(item()).not.toBeNull();
  made.setPopupList([]);
  expect([item(), made.caret!.hidden]).toEqual([null, true]);
  await userEvent.keyboard('{ArrowDown}');
  expect(item()).toBeNull();

  made.setPopupList(list);
  await touch('touchStart', middleOf(made.wrapper));
  await expect.poll(() => item()).not.toBeNull();
  await touch('touchEnd');
  expect(heardAll()).toEqual([]);
});

test('a long press that opens a list below the mouse chooses nothing on it', async () => {
  const list = [{ label: 'Mobile', disabled: false, func: () => heard('mobile') }];
  const made = new CustomButtonWithPopup(document.body, () => heard('answer'), 'Answer', { popup: { list } });
  const { left, bottom } = made.caret!.el.getBoundingClientRect();
  const edge = { x: left, y: bottom - 1 };
  const released = vi.fn();
  document.body.addEventListener('release', released);
  await mouse('mousePressed', edge);
  await expect.poll(() => item()).not.toBeNull();
  await mouse('mouseReleased', edge);
  await expect.poll(() => released.mock.calls.length).toBe(1);
  expect(heardAll()).toEqual([]);
});

test('where a choice has to be made, a press opens the list instead', async () => {
  const made = new CustomButtonWithPopup(document.body, () => heard('answer'), 'Answer');
  made.setPopupList([{ label: 'Mobile' }], true);
  await userEvent.click(made.wrapper, { position: { x: 3, y: 3 } });
  expect([heardAll(), Boolean(item())]).toEqual([[], true]);
});

test('an icon button is named by its tooltip until its owner knows better', async () => {
  const mute = new FlexButtonRow('', document.body).addFlexButton('incall-mute', 'Mute', () => heard('mute'));
  mute.setText('Unmute');
  expect([mute.picture.ariaLabel, mute.cont.className]).toEqual([
    'Unmute',
    expect.stringContaining('incall-mute-btn'),
  ]);
  mute.picture.ariaLabel = 'Mute the microphone';
  mute.setText('Mute');
  expect(mute.picture.ariaLabel).toBe('Mute the microphone');
  await userEvent.click(mute.cont);
  // Slowly.
  await touch('touchStart', middleOf(mute.cont));
  await new Promise((resolve) => setTimeout(resolve, 450));
  await touch('touchEnd');
  mute.enable(false);
  await userEvent.click(mute.cont, { force: true });
  expect(heardAll()).toEqual(['mute', 'mute']);
});
