import { expect, test } from 'vitest';
import { html } from 'lit/html.js';
import { draw } from '../draw.ts';
import { ViewUtils } from '../view/view-utils.ts';
import { Locale } from '../locale.ts';
import type { Markup } from '../markup.ts';

type Parts = { title: HTMLElement; list: HTMLElement };

const frame = `
  <h1 data-vn="title" class="localesubstitute big"> Cancel <b>OK</b> constructor</h1>
  <p data-vn="list" class="spinner-uninit"></p>
  <ul data-vn="list"></ul>` as Markup<Parts>;

test('a frame is filled, speaks the language and gives its named parts', () => {
  Object.assign(Locale, { S: { Cancel: 'Abbrechen', OK: 'Gut' } });
  const container = ViewUtils.createDiv(document.body, '', 'old');
  const { title, list } = ViewUtils.initElement(container, frame);
  expect(title.className).toBe('big');
  expect([...title.childNodes].map((node) => node.textContent)).toEqual(['Abbrechen', 'OK', ' constructor']);
  expect(list.tagName).toBe('UL');
  expect(container.querySelectorAll('.spinner > [class^=rect]')).toHaveLength(5);
  expect(container.textContent).not.toContain('old');
  // The page allows only one policy of each name.
  ViewUtils.initElement(container, frame);
});

test('drawing goes on in a container that was emptied by hand', () => {
  const list = ViewUtils.createDiv(document.body);
  const rows = (names: string[]) => draw(list, html`${names.map((name) => html`<li>${name}</li>`)}`);
  rows(['Ann', 'Bob']);
  const first = list.querySelector('li');
  rows(['Eve', 'Bob']);
  expect(list.querySelector('li')).toBe(first);
  ViewUtils.removeAllChildren(list);
  rows(['Eve <b>', 'Joe']);
  expect([...list.children].map((row) => row.textContent)).toEqual(['Eve <b>', 'Joe']);
});
