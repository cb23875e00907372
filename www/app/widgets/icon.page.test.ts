import '../../styles/app.css';
import { expect, test } from 'vitest';
import { cdp, page } from 'vitest/browser';
import { ce, createDiv } from '../core/dom/elements.ts';
import { icon } from './icon.ts';

const forceColours = (value: 'active' | 'none') =>
  cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'forced-colors', value }] });

test.each([
  ['an icon', () => ce('span', icon('call'), '', document.body)],
  ["somebody's presence", () => createDiv(document.body, 'user-stat pres-stat-online')],
  ['a switch', () => createDiv(document.body, 'toggle-outer')],
])('%s can be seen while the system forces its colours', async (_what, draw) => {
  await forceColours('active');
  const element = draw();
  const look = () => page.screenshot({ element, save: false });
  const seen = await look();
  element.style.opacity = '0';
  expect(await look()).not.toBe(seen);
  element.remove();
  await forceColours('none');
});
