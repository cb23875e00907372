import '../../styles/app.css';
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { handleClick } from '../core/dom/events.ts';
import { Toggle } from './toggle.ts';

const heard = vi.fn();

beforeEach(() => {
  document.body.replaceChildren();
  heard.mockReset();
});

test('a press, by mouse or keyboard, switches it and goes no further', async () => {
  const toggle = new Toggle(document.body, (checked) => heard(checked));
  const row = handleClick(document.body, () => heard('row'));
  await userEvent.click(toggle.outer);
  await userEvent.keyboard(' ');
  await userEvent.keyboard('{Enter}');
  expect(heard.mock.calls.flat()).toEqual([true, false, true]);
  expect([toggle.outer.ariaChecked, row]).toEqual(['true', expect.anything()]);

  toggle.enable(false);
  await userEvent.click(toggle.outer, { force: true });
  toggle.setCheck(true);
  expect([heard.mock.calls.length, toggle.checked]).toEqual([3, true]);
});

test('with a confirmation to come, a press only asks', async () => {
  const toggle = new Toggle(document.body, (checked) => heard(checked), '', '', '', {
    withConfirmationDialog: true,
  });
  await userEvent.click(toggle.outer);
  expect([heard.mock.calls, toggle.checked]).toEqual([[[false]], false]);
});

test.each([
  ['', '', 'toggle-on', ''],
  ['Off', 'On', 'toggle-on', ''],
  ['On', '', '', 'toggle-label-on'],
  ['', 'On', '', 'toggle-label-on'],
])(
  'with the labels "%s" and "%s" the state shows at the switch or the label',
  (left, right, atSwitch, atLabel) => {
    const toggle = new Toggle(document.body, heard, '', left, right, { checked: true });
    const count = (name: string) => document.querySelectorAll(`.${name || 'none'}`).length;
    expect([count(atSwitch), count(atLabel)]).toEqual([atSwitch ? 1 : 0, atLabel ? 1 : 0]);
    expect([toggle.checked, heard.mock.calls.length]).toEqual([true, 0]);
  },
);

test('its height decides all its sizes', () => {
  const toggle = new Toggle(document.body);
  toggle.setHeight(30);
  const { height, paddingLeft } = getComputedStyle(toggle.outer);
  expect([height, paddingLeft, toggle.button.offsetWidth]).toEqual(['30px', '14px', 26]);
});
