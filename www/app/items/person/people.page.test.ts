import '../../../styles/app.css';
import '../../../libs/ferrun-chat/ui-kit/avatar.ts';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { en } from '../../../lang/en.ts';
import { Locale } from '../../core/locale.ts';
import { imageBlock } from './image-block.ts';

beforeAll(() => void Object.assign(Locale, en));

beforeEach(() => document.body.replaceChildren());

test('a broken picture falls back to the initials, and its address can’t inject styles', async () => {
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

test('a portrait with too many pixels is never painted, and the initials stay', async () => {
  const drawing = (side: number) =>
    `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}"/>`;
  const block = new imageBlock(document.body);
  block.setInitialsText('AB');
  const avatar = Object.assign(document.createElement('vx-avatar'), { name: 'Anna Berg' });
  document.body.append(avatar);
  const show = (address: string) => {
    block.setImage(address);
    Object.assign(avatar, { imgSrc: address });
  };
  const isPainted = (picture: HTMLElement | null) => picture?.checkVisibility({ visibilityProperty: true });
  const painted = () => [block.img, avatar.querySelector('img')].map(isPainted);

  show(drawing(9));
  await expect.poll(painted).toEqual([true, true]);
  show(drawing(20_000));
  expect(isPainted(block.img)).toBe(false);
  await expect.poll(() => document.body.innerText.match(/AB/g)).toHaveLength(2);
  expect(painted()).toEqual([false, undefined]);
  show(drawing(9));
  await expect.poll(painted).toEqual([true, true]);

  // A late error of the last picture, while the next one is loading.
  const last = avatar.querySelector('img')!;
  show(drawing(8));
  block.img.dispatchEvent(new Event('error'));
  await Reflect.get(avatar, 'updateComplete');
  last.dispatchEvent(new Event('error'));
  await Reflect.get(avatar, 'updateComplete');
  await expect.poll(painted).toEqual([true, true]);
});

test('the mark takes one class at a time', () => {
  const block = new imageBlock(document.body, { requiresStatusBlock: true });
  const availabilities = { availability: ['AvailableCall', 'AvailableIM'] };
  block.setPresStatus({ telephonyState: 'idle', imState: 'idle', availabilities });
  block.setPresStatus({ telephonyState: 'dnd', availabilities });
  expect(block.statusBlock!.className).toBe('user-stat user-stat-large pres-stat-doNotDisturb');
  const said = (presencePrivacyValue: string) => {
    block.setPresStatus({ telephonyState: 'offline', presencePrivacyValue });
    return [block.presenceWords, getComputedStyle(block.statusBlock!, '::before').maskImage];
  };
  const [hidden, away] = [said('true'), said('false')];
  expect([hidden[0], away[0]]).toEqual(['Status Unknown', 'Offline']);
  expect(hidden[1]).not.toBe(away[1]);
});
