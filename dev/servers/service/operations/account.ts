import { handOffCode, hasPickupGroups, pickupCode, voicemailNumber } from '../../company/calls/index.ts';
import { uniqueIdOf } from '../../company/cloud.ts';
import { extensionLength } from '../../company/company.ts';
import { touch } from '../../company/directory.ts';
import { notify } from '../../company/notify.ts';
import { domain, tenant } from '../../company/people.ts';
import { changePassword } from '../../company/passwords.ts';
import { privacyOf } from '../../company/presence.ts';
import { privacyChanged } from '../../company/privacy.ts';
import { groupsOf } from '../../company/ring-groups.ts';
import { numberOperations } from './numbers.ts';
import { AppError, inTexts, type Context, type Operations } from './operation.ts';
import { mailboxFields } from './voicemail.ts';
import { isGuest } from '../../company/channels.ts';

/** The fields of the account's record that a client may change. Only the administrator changes the others. */
const ownFields = [
  'timeZone',
  'vmPassword',
  'presencePrivacyAccountSettings',
  'notifyPickupGroupCalls',
  'notificationDelayTime',
];

export const accountOperations: Operations = {
  getVersion: ({ company }) => ({ serverVersion: company.version }),
  getServerInfo: () => ({}),
  getAccountInfo: (context) => inTexts(accountRecord(context)),
  setAccountInfo(context, { accountInfo }) {
    const { company, person, account } = context;
    const privacy = privacyOf(company, person);
    for (const field of ownFields) if (field in accountInfo) account.info[field] = accountInfo[field];
    if (privacyOf(company, person) !== privacy) privacyChanged(company, person);
  },
  setAccountPicture({ company, person }, { accountPicture }) {
    const { val } = accountPicture.picture;
    if (!/^(FFD8FF([0-9A-F]{2})+)?$/.test(val))
      throw new AppError('INVALID_PICTURE', 'Not the upper-case hex of a JPEG');
    person.picture = val ? Buffer.from(val, 'hex') : undefined;
    person.pictureChanged = new Date();
    touch(company, person);
    notify(company, person, 2003);
  },
  setAccountIsWQAVideoCapable: () => ({}),
  getFeatures: featuresOf,
  getFeaturesV2: featuresOf,

  ...numberOperations,

  getPasswordStrengthDetails: ({ company }) => company.passwordRules,
  editAccountCredential({ company, person }, { accountCredential: { password, currentPassword } }) {
    if (currentPassword !== person.password) throw new AppError('WRONG_PASSWORD', 'Not the current password');
    const forbidden = changePassword(company, person, password);
    if (forbidden) throw new AppError(forbidden);
    return { password };
  },
};

function featuresOf({ company, account }: Context) {
  return { feature: [...company.features, ...(account.isBasic ? ['DefaultFeatureProfile'] : [])] };
}

function accountRecord(context: Context): Record<string, unknown> {
  const { company, person, account } = context;
  return {
    contactID: person.id,
    tenant,
    pbxType: company.callServer,
    externalLdapSearch: true,
    enableAndroidLogoutFlag: true,
    ...(company.callServer === 'KOLBREK_TQ_SEVEN' && { pbxSwVersion: '7.4.0-b12' }),
    ...(company.callServer === 'VORLUND_7710' && { pbxSwVersion: '20.4.0.57' }),
    pbxIP: domain,
    firstName: person.firstName,
    lastName: person.lastName,
    displayName: `${person.firstName} ${person.lastName}`,
    primaryEmail: person.address,
    ...(company.collaboration.isOn && { channelsSettings: { channelsServiceFlag: !isGuest(person) } }),
    ...(!person.isOffCloud && {
      ferrunGuid: uniqueIdOf(person),
      ferrunEnabledOnServer: company.chat !== 'server',
    }),
    ...(person.provider === 'Ferrun' && company.chat !== 'server' && { vorlundMeetingFlag: true }),
    sipUserID: person.address,
    extensionLength: extensionLength(company),
    countryCode: 'DE',
    voiceMailNumber: Number(voicemailNumber),
    handoffFeatureCode: handOffCode,
    ...(company.accessNumbers.length > 0 && {
      pbxAccessNumbers: { pbxAccessNumber: company.accessNumbers },
    }),
    ...(hasPickupGroups(company) && {
      groupCallPickupFAC: pickupCode,
      notifyPickupGroupCalls: 'enabled',
      notificationDelayTime: 2,
    }),
    presencePrivacyEnterpriseSettings: company.privacy.enterprise,
    presencePrivacyAccountSettings: privacyOf(company, person),
    allowGroupPresenceControl: groupsOf(company, person).length > 0,
    globalGroupPresenceControl: account.inRingGroups,
    timeZone: 'Europe/Berlin',
    ...company.whereabouts.accountFields(),
    ...account.info,
    ...mailboxFields(context),
  };
}
