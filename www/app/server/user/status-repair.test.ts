/*
 * Checks how `repair` adapts a saved status to devices that were renamed, recreated or removed.
 * The function gets all it compares with as an argument, so one fixed set of devices, own numbers
 * and labels serves every case. The table gives a status before and after; the last test covers
 * several remote extensions in use at once.
 */
import type { DynamicStatus } from '../../presence/status/record.ts';
import { expect, test } from 'vitest';
import { repair, type KnownDevices } from './status-repair.ts';

/**
 * The device Home and the own number Cabin share the id `rem`, so only their numbers, 4002 and
 * 4001, tell them apart. The label of `dev!8` belongs to no listed device, and `repair` passes
 * over such labels.
 */
const known: KnownDevices = {
  devices: [
    { label: 'Desk (2001)', displayLabel: 'Corner desk', deviceId: 'dev!3', deviceType: 'DeskPhone' },
    { label: 'Cell (2001)', displayLabel: 'Cell', deviceId: 'n/cell&gt;!1', deviceType: 'DeskPhone' },
    {
      label: 'Home',
      displayLabel: 'Home (4002)',
      deviceId: 'rem',
      deviceType: 'RemoteExtension',
      number: '4002',
    },
  ],
  ownNumbers: [{ id: 503, label: 'Cabin', number: '+4001', clCtiId: 'rem', remoteExtension: true }],
  labels: [
    { deviceId: 'dev!3', customLabel: 'Corner desk', oldLabel: 'Desk' },
    { deviceId: 'dev!8', customLabel: 'Corner desk' },
  ],
  multiplicity: false,
};

const rings = (id?: string, label?: string, more: DynamicStatus = {}): DynamicStatus => ({
  unconditionalCtiDeviceId: id,
  logOffDeviceLabel: label,
  selectedRemoteExtension: undefined,
  ...more,
});

// For `dev!7` with the label Desk, no device has the id, but the old label Desk leads to `dev!3`,
// now called Corner desk. `n/lab&gt;!0` stays as it is: its id has a base key that no device
// shares, and then labels aren't tried.
test.each<[string, DynamicStatus, DynamicStatus]>([
  ['fits', rings('dev!3', 'Corner desk'), rings('dev!3', 'Corner desk')],
  ['rings everything', rings('ALL', 'Desk'), rings('ALL', 'Desk')],
  ['rings nothing of its own', rings(undefined, 'Desk'), rings(undefined, 'Desk')],
  ['names no device', rings('dev!3'), rings('dev!3')],
  [
    'has an old name',
    rings('dev!3', 'Desk', { selectedRemoteExtension: '1' }),
    rings('dev!3', 'Corner desk'),
  ],
  ['rings a device that was made anew', rings('n/cell&gt;!0', 'Cell'), rings('n/cell&gt;!1', 'Cell')],
  ['rings a device that is away', rings('n/lab&gt;!0', 'Lab'), rings('n/lab&gt;!0', 'Lab')],
  ['knows its device only by the old name', rings('dev!7', 'Desk'), rings('dev!3', 'Corner desk')],
  ['has nothing to go by', rings('dev!7'), rings('dev!7')],
  [
    'rings a remote extension under its old name',
    rings('rem', 'RemoteExt 1', { destinationNumber: '4002' }),
    rings('rem', 'Home', { destinationNumber: '4002' }),
  ],
  [
    'rings another remote extension',
    rings('rem', 'RemoteExt 1', { destinationNumber: '4009' }),
    rings('rem', 'RemoteExt 1', { destinationNumber: '4009' }),
  ],
  [
    'rings one of the user’s own numbers',
    rings('rem', 'Hut', { userDefinedRE: true, selectedRemoteExtension: '4001' }),
    rings('rem', 'Cabin', { userDefinedRE: true, selectedRemoteExtension: '4001' }),
  ],
  [
    'rings one of them by a device that has gone',
    rings('rem!old', 'Hut', { userDefinedRE: true, selectedRemoteExtension: '4001' }),
    rings('rem', 'Cabin', { userDefinedRE: true }),
  ],
])('a status that %s comes to rest', (_, status, repaired) => {
  // Holds just the changed fields; undefined adds nothing when spread, so a fitting status is
  // compared unchanged.
  const changes = repair(status, known);
  expect({ ...status, ...changes }).toEqual(repaired);
  expect(repair(repaired, known)).toBeUndefined();
});

// In the table the same renaming clears the extension. With multiplicity the change holds the
// label alone, and 4002 stays selected.
test('with several remote extensions in use, a status keeps its own', () => {
  const status = rings('dev!3', 'Desk', { selectedRemoteExtension: '4002' });
  expect(repair(status, { ...known, multiplicity: true })).toEqual({ logOffDeviceLabel: 'Corner desk' });
});
