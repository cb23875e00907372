/*
 * Pins the numeric ids in `alt` to fixed values and checks what the two logging functions hand to
 * `kivo`. The expected numbers are literals, so a name inserted or removed ahead of a checked one
 * fails here.
 */
import { expect, test } from 'vitest';
import { kivo } from '../kivo.ts';
import { alt, logCumulativeCheckpoint, logRequestTime } from './usage-metrics.ts';

test('ids stay what analytics know', () => {
  const { checkpoint, counter, dynchoice } = alt;
  // These names sit at the edges of the joined lists: 51 is the last screen, 55 the first outcome,
  // 363 the last later event.
  expect([
    checkpoint.FactoryReset,
    checkpoint.ViewWebRtcCredentials,
    checkpoint.SuccessLoginRequest,
    checkpoint.FailedDavavaSetServer,
    checkpoint.PSPVideoShowing,
    checkpoint.FailedWriteShortcuts,
    checkpoint.FailedAdHocURL,
    checkpoint.DravixClientReestablishedServerConnection,
  ]).toEqual([0, 51, 55, 256, 308, 312, 325, 363]);
  expect(counter.NumberOfCameraDevices).toBe(28);
  expect([
    dynchoice.TimerLoginRequest,
    dynchoice.TimerZEBRequest,
    dynchoice.TimerAdHocLogin,
    dynchoice.ContextMenuSelection.InCall,
    dynchoice.QuickLaunchSelection.Group,
    dynchoice.SfBStealRegistrationToggled,
  ]).toEqual([2, 99, 116, 127, 133, 136]);
});

test('counts go on, and times without an id are left out', () => {
  const sent: unknown[][] = [];
  // Both calls share one recorder, so `sent` also shows their order.
  kivo.logCounter = kivo.logDynChoice = (...values) => void sent.push(values);
  const { APIFailed, APISuccess } = alt.counter;
  for (const id of [APIFailed, APIFailed, APISuccess, APIFailed]) logCumulativeCheckpoint(id);
  // Sends nothing, hence five entries from six calls.
  logRequestTime(120, undefined);
  logRequestTime(120, alt.dynchoice.TimerGetContacts);
  expect(sent).toEqual([
    [APIFailed, 1],
    [APIFailed, 2],
    [APISuccess, 1],
    [APIFailed, 3],
    [alt.dynchoice.TimerGetContacts, 120],
  ]);
});
