import { roof } from '../../core/roof.ts';
import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { USER } from '../user/index.ts';
import { soapEnvelope, type Elements } from '../http/xml.ts';
import { define, refuse, typed } from './define.ts';

interface Participant {
  email?: string;
  number?: string;
  name?: string;
  /** Whether the participant can be reached by chat. */
  im?: boolean;
}

/** The site's conferencing server, and the records of where emergency calls would come from. */
export const conferencingOperations = define({
  startZebConference: (
    topic = '',
    participants: readonly Participant[] = [],
    { isPublic = false }: { isPublic?: boolean } = {},
  ) => {
    const { account } = USER;
    if (!account.collabUsername) {
      return refuse('ZEB', 'startZebConference() collabUsername not set. ZEB not available.');
    }
    const envelope = soapEnvelope('CreateConferenceRequestInfo', build.settings.soapNamespaces.commands, {
      topic,
      isPublic: String(isPublic),
      isAudio: 'true',
      isVideo: 'true',
      isWeb: 'true',
      NumOfPortsToBeReserved: String(participants.length + 1),
      isScheduled: 'false',
      allowDialOut: 'false',
      ownerInfo: attendee({
        email: account.collabUsername,
        number: dialOutNumber(),
        name: account.displayName,
        im: roof.STATUS.getCurrentStatus()?.imStatus === 'Idle',
      }),
      participants: { participantInfo: participants.filter(({ email }) => email).map(attendee) },
    });
    return {
      envelope,
      element: 'CreateConferenceResponeInfo',
      counter: 'AdHocCreate',
      debug: ['ZEB', `startZebConference() [debug] sending request: ${envelope}`],
      failure: ['ZEB', 'Failed to create ZEB conference'],
      reports: 'all',
    };
  },
  getZebServerInfo: () => ({
    envelope: soapEnvelope('IntType', build.settings.soapNamespaces.commands, '0'),
    element: 'conferenceServerData',
    counter: 'AdHocGetInfo',
    failure: ['ZEB', 'Failed to obtain the ZEB server info'],
    reports: 'all',
  }),
  updateZebCredentials: (username: string, password: string) =>
    username && password
      ? {
          path: '/kvt/rest/api/v1/me/collab/credentials',
          method: 'POST',
          body: { username, password },
          counter: 'AccountCredential',
          failure: ['ZEB', 'updateZebCredentials() failed to update the ZEB credentials!'],
        }
      : refuse('ZEB', 'updateZebCredentials() missing username or password'),

  raybaumAuditLog: (record: object, method: string) => locationAudit('raybaum/location', record, method),
  virtualRaybaumAuditLog: (record: object, method: string) =>
    locationAudit('raybaum/virtual/location', record, method),

  getNetworkHelperLogs: {
    path: 'networkHelperURL',
    result: typed<string>,
    failure: ['Network Helper', 'Failed to get Network Helper Logs'],
  },
});

function attendee({ email = '', number = '', name, im = false }: Participant): Elements {
  return {
    DialOutNumber: number,
    contactName: name || email,
    AvailableForIM: String(im),
    contactEmail: email,
  };
}

/** The number at which the conference calls its owner: of a device that rings now, preferably the one in use. */
function dialOutNumber(): string {
  const [first] = USER.getInboundDestinations();
  if (!first) return '';
  const used = roof.PHONE.callUsingDest();
  return (used?.clIsInboundActive ? used.number : first.number) ?? '';
}

function locationAudit(route: string, record: object, method: string) {
  return {
    path: `/kvt/rest/api/v1/me/${route}`,
    method,
    body: record,
    counter: 'locationResponse',
    failure: (error: unknown) => LOG.d('RayBaum', `Error on updating location: ${JSON.stringify(error)}`),
  };
}
