import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ce } from '../../core/dom/elements.ts';
import { Chooser } from './chooser.ts';

let chooser: Chooser<string>;
let heard: string[];

/** What is on the screen, with the selected rows in brackets. */
const rows = ({ el }: { el: Element } = chooser) =>
  Array.from(el.children, (row) =>
    row.classList.contains('selected') ? `[${row.textContent}]` : row.textContent,
  ).join(' ');

beforeEach(() => {
  document.body.replaceChildren();
  heard = [];
  chooser = new Chooser(ce('ul', '', '', document.body), ['a', 'b', 'c']);
  chooser.selectHandler = (index) => heard.push(`+${index}`);
  chooser.unselectHandler = (index) => heard.push(`-${index}`);
  chooser.fill();
});

test('a press selects a row once, with alwaysSelect each time; with multi it toggles the row', async () => {
  const second = chooser.elements[1]!;
  await userEvent.click(second);
  await userEvent.click(second);
  expect([rows(), heard.splice(0)]).toEqual(['a [b] c', ['+1']]);
  chooser.alwaysSelect = true;
  await userEvent.click(second);
  expect(heard.splice(0)).toEqual(['-1', '+1']);
  chooser.allowClick = () => false;
  await userEvent.click(chooser.elements[0]!);
  expect(heard).toEqual([]);

  chooser.allowClick = undefined;
  chooser.multi = true;
  await userEvent.click(chooser.elements[0]!);
  await userEvent.click(second);
  expect([rows(), heard]).toEqual(['[a] b c', ['+0', '-1']]);
});

test('the keyboard goes through the rows and presses them; the list is one stop', async () => {
  chooser.elements[1]!.hidden = true;
  const after = ce('button', '', 'after', document.body);
  await userEvent.keyboard('{Tab}{ArrowDown}{Enter}');
  expect(rows()).toBe('a b [c]');
  await userEvent.keyboard('{Home} {End}{ArrowDown}{Tab}');
  expect([rows(), document.activeElement]).toEqual(['[a] b c', after]);
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  expect(document.activeElement).toBe(chooser.elements[0]);
});

test('an index outside the list clears the selection and is reported', () => {
  chooser.index = 0;
  chooser.index = -1;
  expect([rows(), heard, chooser.value]).toEqual(['a b c', ['+0', '-0', '+-1'], '']);
});

test('a predicate selects the first match, or all of several', () => {
  chooser.fill('', (item) => item !== 'a');
  expect(rows()).toBe('a [b] c');
  chooser.multi = true;
  chooser.fill('', (item) => item !== 'a');
  expect(rows()).toBe('a [b] [c]');
});

test('rows that were marked silently lose their marks at the next selection', () => {
  chooser.multiselect((index) => index > 0);
  expect([rows(), chooser.index, heard]).toEqual(['a [b] [c]', -1, []]);
  chooser.index = 0;
  expect(rows()).toBe('[a] b c');
});

test('rows come and go with their items, and the selection stays on its own', () => {
  chooser.index = 1;
  expect(chooser.insertElement(2.5, '', true, 'x')).toBe(false);
  chooser.insertElement(0, '', true, 'x');
  chooser.insertElement(99, '', true, 'y');
  expect([rows(), chooser.list.join(''), chooser.index]).toEqual(['x a [b] c y', 'xabcy', 2]);
  expect(chooser.splice(0, 2)).toEqual(['x', 'a']);
  expect([rows(), chooser.index]).toEqual(['[b] c y', 0]);
  expect([chooser.splice(0, 0), chooser.removeElements(0)]).toEqual([[], undefined]);
});

test('an update in order keeps the rows that stay, and draws only what changed', () => {
  const records = ['a', 'b', 'c'].map((id) => ({ id, text: id }));
  const chooser = new Chooser(ce('ul', '', '', document.body), records);
  chooser.itemRenderFunc = (row, { id, text }) => {
    heard.push(id);
    row.textContent = text;
  };
  chooser.fill();
  const [, second] = chooser.elements;
  heard = [];
  const next = [
    { id: 'b', text: 'b' },
    { id: 'n', text: 'new' },
    { id: 'c', text: 'changed' },
  ];
  chooser.updateOrderedList(next, ({ id }) => id);
  expect([rows(chooser), heard]).toEqual(['b new changed', ['n', 'c']]);
  expect(chooser.elements[0]).toBe(second);
  expect(chooser.list).toEqual(next);
});
