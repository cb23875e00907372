import { expect, test } from 'vitest';
import { calendarControls } from './calendar-controls.ts';

const working = {
  calserverType: 'MSExchange',
  primaryEmailAddr: 'ann@uc.test',
  serversideCalstatusEnabled: 1,
  calstatusEnabled: 1,
  advisoryEnabled: 1,
  credValid: true,
  userActive: true,
} as const;
const enforced = { enableCalendarIntegration: true, enableCalendarAdvisory: true };

test.each([
  [{}, {}, 'Success', 'on', 'on', true],
  [{}, { enableCallThrough: true }, 'Success', 'on', 'on', true],
  [{ calstatusEnabled: 0 }, {}, 'Configured', 'off', 'off, grey', false],
  [{ credValid: false, userActive: false }, {}, 'Failed', 'on', 'off, grey', false],
  [{ serversideCalstatusEnabled: 0 }, {}, 'Configured', 'on, grey', 'off, grey', false],
  [
    { calserverType: 'Google' as const, calstatusEnabled: 0 },
    {},
    'NoConfiguration',
    'off',
    'off, grey',
    false,
  ],
  [{ advisoryEnabled: 0 }, enforced, 'Success', 'on, grey', 'on, grey', true],
  [{ userActive: false }, enforced, 'Failed', 'on, grey', 'off, grey', false],
  [{}, { enableCalendarIntegration: false }, 'Success', 'off, grey', 'off, grey', false],
])('%o under the administrator’s %o', (record, admin, ...expected) => {
  const { credentials, integration, advisory, canChooseStatuses } = calendarControls(
    { ...working, ...record },
    admin,
  );
  const looks = [integration, advisory].map(
    ({ checked, disabled }) => (checked ? 'on' : 'off') + (disabled ? ', grey' : ''),
  );
  expect([credentials, ...looks, canChooseStatuses]).toEqual(expected);
});
