import { expect, test, vi } from 'vitest';
import { domOperations as dom, eventOperations, templateBuilders } from './operations.ts';

test('rows get their cells, and elements are found by tag in either case', () => {
  const table = dom.ce('table', '', '', document.body);
  dom.tr(2, table, (cell, index) => (cell.textContent = `h${index}`), true);
  const [first] = dom.tra(1, table);
  expect(table.innerHTML).toBe('<tr><th>h0</th><th>h1</th></tr><tr><td></td></tr>');
  expect(dom.parent(first!, 'table')).toBe(table);
  expect([dom.parent(first!, 'td'), dom.parent(first!, 'td', true)]).toEqual([null, first]);
  expect(dom.child(table, 'td')).toBe(first);
});

test('a host brings builders by name', () => {
  templateBuilders.badge = (into, count: number) => dom.ce('i', '', String(count), into);
  const parent = dom.ce('p');
  expect(dom.template('badge', parent, 3)).toBe(parent.firstChild);
  const log = vi.spyOn(console, 'log').mockReturnValue();
  expect(dom.template('toString', parent)).toBeUndefined();
  expect(log).toHaveBeenCalledOnce();
  expect(parent.textContent).toBe('3');
});

test('a receiver hears the presses of its elements', () => {
  const receiver = { presses: 0, handleClick: () => receiver.presses++ };
  const button = dom.ce('button', '', '', document.body);
  eventOperations.registerClickHandler(button, receiver);
  eventOperations.handleButton(button, () => receiver.presses++);
  button.click();
  expect(receiver.presses).toBe(2);
  expect(dom.hasClass(button, 'kivo_pointer')).toBe(true);
});
