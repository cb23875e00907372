import { render } from 'lit/html.js';
import { afterEach, expect, test, vi } from 'vitest';
import { en } from '../../../lang/en.ts';
import { PHONE } from '../../calls/dial/phone.ts';
import { build } from '../../core/build.ts';
import { createDiv } from '../../core/dom/elements.ts';
import { Locale } from '../../core/locale.ts';
import { settings } from '../../core/settings/tree.ts';
import { PSP } from '../../softphone/index.ts';
import { softphoneButton } from './softphone-button.ts';

afterEach(() => void vi.useRealTimers());

test.each([
  ['was just lost', true, 0, 'Softphone'],
  ['stays away', true, 20_000, 'Softphone unavailable'],
  ['was never there', false, 0, 'Softphone unavailable'],
])('the footer’s phone button when the softphone’s link %s', (_, wasReady, wait, text) => {
  vi.useFakeTimers();
  Object.assign(Locale, en);
  Object.assign(build, { browser: false });
  settings.callUsingType = 'SoftPhone';
  PHONE.getDeviceName = () => 'Softphone';
  Object.assign(PSP, {
    getStackState: () => PSP.PSP_Offline,
    getHotdeskStateLabel: () => '',
    isPspOn: () => true,
    isBusy: () => false,
    wasReady: () => wasReady,
  });
  const place = createDiv(document.body);
  const draw = () => void render(button(), place);
  const button = softphoneButton(new AbortController().signal, draw);
  draw();
  vi.advanceTimersByTime(wait);
  expect(place.innerText.trim()).toBe(text);
});
