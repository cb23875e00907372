import { notify } from '../../company/notify.ts';
import { inTexts, type Context, type Operations, type Req } from './operation.ts';

const statusFields = ['tobusyStatusid', 'afterbusyStatusid', 'tooofStatusid', 'afteroofStatusid'];

/** The company's calendars are on an Exchange server, which checks each person's own password. */
export const calendarOperations: Operations = {
  getCalstatusSettingsV2: ({ account: { calendar } }) => {
    const userActive = Boolean(calendar.calstatusEnabled && calendar.credValid);
    const reason = calendar.credValid
      ? "User's calendar integration is active"
      : 'Server needs user credentials';
    return inTexts({
      ...calendar,
      userActive,
      inactiveReason: calendar.calstatusEnabled ? reason : 'The user has switched it off',
    });
  },
  updateExchangeCredentials(context, { primaryEmailAddr, exchangeUsername, exchangePassword }) {
    const { person, account } = context;
    // Without a new password, the stored one stays.
    const password = exchangePassword ?? account.calendar.exchangePassword;
    if (password !== person.password || primaryEmailAddr !== person.address) return { val: 0 };
    return change(context, {
      primaryEmailAddr,
      exchangeUsername,
      exchangePassword: password,
      credValid: true,
    });
  },
  updateGoogleCredentials: (context, { googleCalendarId }) =>
    googleCalendarId === context.person.address
      ? change(context, { googleCalendarId, credValid: true })
      : { val: 0 },
  updateFeatureAccessV2: (context, { calstatusEnabled, advisoryEnabled }) =>
    change(context, {
      calstatusEnabled: Number(Boolean(calstatusEnabled)),
      advisoryEnabled: Number(Boolean(advisoryEnabled)),
    }),
  updateStatusSettings: (context, req) =>
    change(
      context,
      Object.fromEntries(Object.entries(req).filter(([field]) => statusFields.includes(field))),
    ),
};

function change({ company, person, account }: Context, fields: Req) {
  Object.assign(account.calendar, fields);
  notify(company, person, 2015);
  return inTexts({ val: 1 });
}
