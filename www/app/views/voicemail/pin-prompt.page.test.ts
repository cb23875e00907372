import { connectFloors } from '../../application/floors.ts';
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { en } from '../../../lang/en.ts';
import { VOICEMAIL } from '../../calls/voicemail/index.ts';
import { Locale } from '../../core/locale.ts';
import { replaceSettings } from '../../core/settings/tree.ts';
import { askForPin } from './pin-prompt.ts';

const part = (selector: string) => document.querySelector<HTMLInputElement>(`dialog ${selector}`)!;

beforeEach(() => {
  Object.assign(Locale, en);
  connectFloors();
  replaceSettings({});
});

test.each([
  ['takes it', true],
  ['refuses it', false],
])('a mailbox without a PIN is remembered where the server %s', async (_, isTaken) => {
  vi.spyOn(VOICEMAIL, 'verifyPin').mockImplementation(async () =>
    isTaken ? [] : Promise.reject(new Error('refused')),
  );
  askForPin();
  await userEvent.click(part('[type=checkbox]'));
  await userEvent.click(document.querySelectorAll('dialog button')[1]!);
  await expect.poll(() => part('[type=checkbox]')).toBeNull();
  askForPin();
  expect(part('[type=checkbox]').checked).toBe(isTaken);
  document.querySelectorAll('dialog').forEach((dialog) => dialog.remove());
});
