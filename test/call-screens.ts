import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { press } from './visit.ts';

/** What a person sees of their calls, and presses there. */
export function callScreens(page: Page) {
  const name = 'Incoming Call';
  // If somebody is typing, the screen doesn't take the focus. It is then no dialog but a group.
  const ringing = page.getByRole('alertdialog', { name }).or(page.getByRole('group', { name }));
  const screen = page.getByRole('region', { name: 'Active Call' });
  const button = (name: string) => screen.getByRole('button', { name });
  const picker = page.getByRole('dialog', { name: /^(Transfer|Conference)$/ });
  const rows = screen.getByRole('listbox', { name: 'Active Call' }).locator('> li');

  /** Presses a button that is enabled: a disabled one takes the press and does nothing. */
  const use = async (what: Locator, position?: { x: number; y: number }) => {
    await what.and(page.locator(':not([aria-disabled=true])')).waitFor();
    await press(what, position);
  };
  const more = async (item: string) => {
    await use(button('More'));
    await use(page.getByRole('menuitem', { name: item }));
  };

  return {
    ringing,
    screen,
    picker,
    rows,
    button,
    use,
    more,
    row: (name: string) => rows.filter({ hasText: name }),
    answer: () => use(ringing.getByRole('button', { name: 'Accept' })),
    /** Opens the list behind a ringing call's button, which comes a moment after the button. */
    openList: (name: 'Accept' | 'Decline') =>
      ringing.getByRole('button', { name }).and(page.locator('[aria-haspopup=menu]')).press('ArrowDown'),
    /** Finds a colleague on the page that "Transfer" and "Conference" open. */
    async pick(name: string): Promise<void> {
      await picker.getByRole('textbox').fill(name);
      await press(picker.getByRole('option', { name }).first());
      await picker.locator('.person-card', { hasText: name }).waitFor();
    },
    /** Expects that there is no call on the screen any more. */
    async gone(): Promise<void> {
      await page.locator('.incall').waitFor({ state: 'hidden' });
      await page.locator('.inboundcall').waitFor({ state: 'hidden' });
      // For a moment, a press may still be meant for the ended call, and is ignored.
      const closing = page.locator('.incall[data-changed], .inboundcall[data-changed]');
      await closing.first().waitFor({ state: 'detached' });
    },
  };
}

/** Plays a call of the native softphone. The window has it as `call`. */
export const softphoneRings = `{
  const tell = (change, removed) => CALLS.handlePspCallUpdate(Object.assign(call, change), null, removed);
  Object.assign(PSP, { isVideoSupported: () => true, isMicMuted: () => false });
  window.call = {
    callId: 1, callState: CALLS.CALL_STATE.RINGING, holdState: 0, relatedCall: 0, waitingForHold: 0,
    displayNumber: '2002', displayLabel: 'Bob Hale', dtmfHistory: '', path: 1,
    answer: () => tell({ callState: CALLS.CALL_STATE.ACTIVE }),
    hangup: () => tell({ callState: CALLS.CALL_STATE.IDLE }, true),
    enableVideo: (on) => CALLS.handlePspVideoStateChange((call.videoState = on ? 2 : 0)),
    sendDtmf: (digits) => (call.dtmfHistory += digits),
    getAudioPath: () => call.path,
    setAudioPath: (path) => (call.path = path),
    getVideoSources: () => [1, 2],
    updateRemoteInformationFromCTI() {},
  };
  tell({});
}`;

/**
 * Presses twice, as in a double click or just when the other side hangs up. The second press comes when the next
 * call is already there.
 */
export async function pressTwice(button: Locator): Promise<void> {
  // Presses while the screen appears are ignored.
  await expect.poll(() => button.isEnabled()).toBe(true);
  await button.evaluate(async (element: HTMLElement) => {
    const begun = performance.now();
    element.click();
    await new Promise((resolve) => setTimeout(resolve, 50));
    // Not if a busy machine is too late: two slow presses are meant for two calls.
    if (performance.now() - begun < 500) element.click();
  });
}

/** Presses the place of this button as soon as the next call has its own button there. `pressed` tells what was hit. */
export function pressWhenAnotherCalls(button: Element): void {
  const { left, top, width } = button.getBoundingClientRect();
  const pressed = new Promise((resolve) => {
    const watch = new MutationObserver(() => {
      const there = document.elementFromPoint(left + width / 2, top + width / 2) as HTMLElement | null;
      if (!there || button.contains(there)) return;
      watch.disconnect();
      there.click();
      resolve(there.textContent);
    });
    watch.observe(document.body, { subtree: true, childList: true, attributes: true });
  });
  Object.assign(window, { pressed });
}
