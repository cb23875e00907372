import { beforeEach, expect, test, vi } from 'vitest';
import { Messenger } from '../bus.ts';
import { activeOverlays, closeOverlay, overlayActive, type OverlayKind } from './overlays.ts';

/** An overlay that reports its end, as dialogs and toasts do. */
function open(kind: OverlayKind) {
  const overlay = { dismiss: vi.fn(() => overlayActive(kind, false, overlay)) };
  overlayActive(kind, true, overlay);
  return overlay;
}

beforeEach(() => {
  for (const kind of Object.keys(activeOverlays)) delete activeOverlays[kind as OverlayKind];
});

test('of two toasts that close by themselves, the first to end leaves the other', () => {
  const [first, second] = [open('toast'), open('toast')];
  first.dismiss();
  first.dismiss();
  expect(activeOverlays).toEqual({ toast: [second] });
  closeOverlay('toast');
  expect(first.dismiss).toHaveBeenCalledTimes(2);
  expect(activeOverlays).toEqual({});
});

test('the bus tells whether any overlay is left', () => {
  const seen: boolean[] = [];
  const listener = ({ name, active }: { name: string; active?: boolean }) => {
    if (name === 'overlays') seen.push(Boolean(active));
  };
  Messenger.addAppMessageListenerFunc(listener);
  overlayActive('menu', true);
  overlayActive('call', true);
  overlayActive('menu', false);
  overlayActive('call', false);
  Messenger.removeAppMessageListenerFunc(listener);
  expect(seen).toEqual([true, true, true, false]);
});

test('closing goes from the newest down, and on request forgets who does not report', () => {
  const closed: string[] = [];
  overlayActive('popup', true, { close: () => closed.push('below') });
  overlayActive('popup', true, { dismiss: () => closed.push('above') });
  overlayActive('popup', true);
  closeOverlay('popup');
  expect(closed).toEqual(['above', 'below']);
  expect(activeOverlays.popup).toHaveLength(3);
  closeOverlay('popup', true);
  expect(activeOverlays).toEqual({});
});

test('closing all closes every kind; a dialog that closes another does so once', () => {
  const toast = open('toast');
  const below = open('dialog');
  const above = { dismiss: () => below.dismiss() };
  overlayActive('dialog', true, above);
  closeOverlay('all');
  expect(below.dismiss).toHaveBeenCalledTimes(1);
  expect(toast.dismiss).toHaveBeenCalledTimes(1);
});

test('no quick-launch ring opens over a context menu', () => {
  open('CustomContextMenu');
  const ring = open('quicklaunch');
  expect(ring.dismiss).toHaveBeenCalledOnce();
  expect(activeOverlays.quicklaunch).toBeUndefined();
});
