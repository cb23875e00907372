import '../../styles/app.css';
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { en } from '../../lang/en.ts';
import { ce } from '../core/dom/elements.ts';
import { handleEnter, handleEvent } from '../core/dom/events.ts';
import { Locale } from '../core/locale.ts';
import { Input } from './input.ts';
import { openModal } from './layers.ts';
import { SearchBox } from './search-box.ts';

const heard = vi.fn();
const heardAll = () => heard.mock.calls.splice(0);

beforeAll(() => {
  Object.assign(Locale, en);
});
beforeEach(() => {
  document.body.replaceChildren();
  heard.mockClear();
});

test('a field knows when it is empty, and the Enter key is its own', async () => {
  const field = new Input(document.body, 'name', 'Name', 5);
  const isEmpty = () => field.container.classList.contains('empty');
  field.onReturn = () => heard(field.getValue());
  const defaultButton = handleEvent(document.body, 'keydown', (event) => {
    if (event.key === 'Enter' && !event.defaultPrevented) heard('default button');
  });
  expect([isEmpty(), defaultButton]).toEqual([true, expect.anything()]);
  await userEvent.type(field.input, 'Annika{Enter}');
  expect([heardAll(), isEmpty()]).toEqual([[['Annik']], false]);
  field.setValue('');
  expect(isEmpty()).toBe(true);
});

test('the search tells of each change once, and of each reset', async () => {
  const search = new SearchBox(document.body, 'a');
  search.onChange = heard;
  await userEvent.type(search.input, 'n');
  await userEvent.keyboard('{Shift}{ArrowLeft}');
  await userEvent.click(search.input);
  expect(heardAll()).toEqual([['an', false]]);
  await userEvent.click(search.reset!);
  expect([heardAll(), document.activeElement]).toEqual([[['', true]], search.input]);
  search.resetSearch();
  expect(heardAll()).toEqual([['', true]]);
});

test('Enter leaves the search unless it has something to do; Escape clears it before anything else', async () => {
  const search = new SearchBox(document.body);
  handleEvent(document.body, 'keydown', ({ key }) => heard(key));
  await userEvent.type(search.input, 'a{Escape}{Escape}{Enter}');
  expect([heardAll(), document.activeElement]).toEqual([[['a'], ['Escape'], ['Enter']], document.body]);
  search.onEnter = () => heard('search');
  await userEvent.type(search.input, '{Enter}');
  expect([heardAll()[0], document.activeElement]).toEqual([['search'], search.input]);
});

test.each([
  ['while it is open', { isComposing: true }],
  ['as Safari tells of it', { keyCode: 229 }],
])('the Enter key of an input method chooses a word and does no more, %s', (_, composing) => {
  const agent = vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Macintosh');
  onTestFinished(() => agent.mockRestore());
  const field = new Input(document.body);
  const search = new SearchBox(document.body);
  const plain = ce('input', '', '', document.body);
  field.onReturn = search.onEnter = heard;
  handleEnter(plain, heard);
  const press = (how: object) => {
    for (const input of [field.input, search.input, plain])
      input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', ...how }));
  };
  press(composing);
  expect(heard).not.toHaveBeenCalled();
  press({});
  expect(heard).toHaveBeenCalledTimes(3);
  // "Go" on an Android tablet's keyboard, with the last word open.
  agent.mockReturnValue('X11; Linux x86_64');
  press({ isComposing: true });
  expect(heard).toHaveBeenCalledTimes(6);
});

test('the Escape key of an input method takes its word back, and neither clears the search nor ends a dialog', () => {
  const end = vi.fn();
  const layer = openModal('', end);
  const search = new SearchBox(layer.element, 'ni');
  const escape = (keyCode = 27) =>
    search.input.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Escape', keyCode, bubbles: true, cancelable: true }),
    );
  escape(229);
  expect([end.mock.calls.length, search.input.value]).toEqual([0, 'ni']);
  escape();
  escape();
  expect([end.mock.calls.length, search.input.value]).toEqual([1, '']);
  layer.close();
});

test('there is a way to clear the search while there is something to clear, or always', async () => {
  const resets = () => document.querySelectorAll('.std-reset').length;
  const search = new SearchBox(document.body);
  expect(resets()).toBe(0);
  await userEvent.type(search.input, 'a');
  expect(resets()).toBe(1);
  new SearchBox(document.body, '', false, true);
  new SearchBox(document.body, 'text', true, true);
  expect(resets()).toBe(2);
});
