import type { CalCredentials } from '../../../presence/status/calendar.ts';
import type { AdminSettings } from '../../../server/settings/admin.ts';

interface Switch {
  checked: boolean;
  disabled: boolean;
}

interface CalendarControls {
  /** The name of the text that says how the credentials stand. */
  credentials: 'NoConfiguration' | 'Success' | 'Failed' | 'Configured';
  integration: Switch;
  advisory: Switch;
  canChooseStatuses: boolean;
}

function calCredsState(record: CalCredentials): CalendarControls['credentials'] {
  const address = record.calserverType === 'Google' ? record.googleCalendarId : record.primaryEmailAddr;
  if (!address) return 'NoConfiguration';
  if (!record.serversideCalstatusEnabled || !record.calstatusEnabled) return 'Configured';
  return record.userActive ? 'Success' : 'Failed';
}

/** The state of all controls on the calendar's page. If an administrator has set either switch, both are locked. */
export function calendarControls(record: CalCredentials, admin: AdminSettings): CalendarControls {
  const credentials = calCredsState(record);
  const { enableCalendarIntegration, enableCalendarAdvisory } = admin;
  if (enableCalendarIntegration !== undefined || enableCalendarAdvisory !== undefined) {
    const works = credentials === 'Success' && Boolean(enableCalendarIntegration);
    return {
      credentials,
      integration: { checked: Boolean(enableCalendarIntegration), disabled: true },
      advisory: { checked: works && Boolean(enableCalendarAdvisory), disabled: true },
      canChooseStatuses: works,
    };
  }
  const works = Boolean(record.serversideCalstatusEnabled && record.calstatusEnabled && record.credValid);
  return {
    credentials,
    integration: { checked: Boolean(record.calstatusEnabled), disabled: !record.serversideCalstatusEnabled },
    advisory: { checked: works && Boolean(record.advisoryEnabled), disabled: !works },
    canChooseStatuses: works,
  };
}
