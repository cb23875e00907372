import '../../../styles/app.css';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { en } from '../../../lang/en.ts';
import { ce } from '../../core/dom/elements.ts';
import { Locale } from '../../core/locale.ts';
import { FilteredContactList, type ListItem, type PresenceEvent } from './contact-list.ts';
import { imageBlock } from './image-block.ts';

interface Call {
  id: number;
  contact?: { login?: string };
}

const heard = vi.fn();

class CallList extends FilteredContactList<Call> {
  protected override makeItem({ id }: Call): ListItem {
    return {
      createUI: (row) => (row.textContent = String(id)),
      updatePresence: () => heard(id),
      setInformation: () => heard('text', id),
      editModeToggled: () => {},
    };
  }
}

let list: CallList;
const rows = () => list.chooser.elements.map((row) => row.textContent).join('');
const presenceOf = (id: string) =>
  Object.assign(new Event('vorlpresence'), { vorlpresence: { id } }) as PresenceEvent;
const ann = { login: 'ann' };
const bob = { login: 'bob' };

beforeAll(() => {
  Object.assign(Locale, en);
});
beforeEach(() => {
  heard.mockClear();
  document.body.replaceChildren();
  list = new CallList(ce('ul', '', '', document.body));
  list.createList(() => {});
});

test('a list is drawn anew when its records or their order change', () => {
  const calls: Call[] = [{ id: 1 }, { id: 2 }];
  expect(list.setList(calls)).toBe(true);
  const [first] = list.chooser.elements;
  expect([list.setList([...calls]), list.chooser.elements[0]]).toEqual([false, first]);
  expect([list.setList(calls.toReversed()), rows()]).toEqual([true, '21']);
  calls.push({ id: 3 });
  expect([list.setList(calls), rows()]).toEqual([true, '123']);
});

test('presence reaches every row of the person, and no row that has become another’s', () => {
  const calls = [{ id: 1, contact: ann }, { id: 2, contact: bob }, { id: 3, contact: ann }, { id: 4 }];
  list.setList(calls);
  list.handlePresenceUpdate(presenceOf('ann'));
  list.handlePresenceUpdate(presenceOf('nobody'));
  expect(heard.mock.calls.flat()).toEqual([1, 3]);
  list.chooser.refreshElement(0, { id: 5, contact: bob });
  heard.mockClear();
  list.handlePresenceUpdate(presenceOf('ann'));
  expect(heard.mock.calls.flat()).toEqual([3]);
});

test('new records come first, unless they are about nobody or the search hides them', () => {
  list.addItems([{ id: 9, contact: ann }]);
  list.setList([{ id: 1, contact: ann }]);
  list.addItems([{ id: 2, contact: bob }, { id: 3 }]);
  expect(rows()).toBe('21');
  list.contactQuery = { matches: (contact) => contact === ann };
  list.filteredList = [{ id: 1, contact: ann }];
  list.addItems([
    { id: 4, contact: bob },
    { id: 5, contact: ann },
  ]);
  expect([rows(), list.notCurrentlyDisplayed.length]).toEqual(['51', 1]);
});

test('a picture that cannot be read gives way to the initials; addresses are no styles', async () => {
  const block = new imageBlock(document.body);
  const shown = () => [...block.container.children].filter((each) => !(each as HTMLElement).hidden);
  block.setInitialsText('<b>');
  block.setImage('missing.jpg");background:url(x');
  expect(shown()).toEqual([block.img]);
  await expect.poll(shown).toEqual([block.initials]);
  expect(block.initials.textContent).toBe('<b>');
  block.setImage('', null, true);
  block.setImage('');
  expect(block.container.querySelector('.spinner')).toBeNull();
});

test('the mark takes one class at a time', () => {
  const block = new imageBlock(document.body, { requiresStatusBlock: true });
  const availabilities = { availability: ['AvailableCall', 'AvailableIM'] };
  block.setPresStatus({ telephonyState: 'idle', imState: 'idle', availabilities });
  block.setPresStatus({ telephonyState: 'dnd', availabilities });
  expect(block.statusBlock!.className).toBe('user-stat user-stat-large pres-stat-doNotDisturb');
});
