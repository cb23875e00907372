import { withShortName } from '../../core/text/long-text.ts';
import { asList, withFlags, withNumbers, withTexts } from '../../core/utils/records.ts';

export const STATUS_MAX_LENGTH = 256;

export const TAG = 'statuses';

/** In the order in which the server keeps them. */
const forwardTypes = ['ForwardBusyInt', 'ForwardBusyExt', 'ForwardNoAnsInt', 'ForwardNoAnsExt'] as const;

/** The destination of a forward that is left to the call server. */
export const PBX_DEFAULT = 0;

export interface Forward {
  destinationId: number;
  type: (typeof forwardTypes)[number];
}

/** A status as the server keeps it: what colleagues read, which phones ring, and where other calls go. */
export interface DynamicStatus {
  /** 0 in one that is to be made. */
  id?: number;
  numericId?: number;
  name?: string;
  alternateName?: string;
  /** False for one that the organisation manages. */
  isEditable?: boolean;
  /** The phone that it calls with; 0 leaves it as it is. A Kolbrek server keeps that in the description. */
  callSourceId?: number | string;
  description?: string;
  /** The number that those who are called see. */
  cliNumber?: string;
  cliNumberType?: string;
  imStatus?: string;
  /** The automatic reply to chat messages. */
  imResponseText?: string;
  /** The personal message. */
  imInlineText?: string;
  deviceSettings?: { deviceSetting?: readonly string[] };
  availabilities?: { availability?: readonly string[] };
  destinationIds?: { destinationId?: readonly number[] };
  forwardList?: { forward?: readonly Forward[] };

  // What the one-number service adds.
  /** The device that rings, or "ALL", and the name under which it is shown. */
  unconditionalCtiDeviceId?: string | undefined;
  logOffDeviceLabel?: string | undefined;
  destinationNumber?: string | undefined;
  selectedRemoteExtension?: string | undefined;
  /** The remote extension is one that the user added. */
  userDefinedRE?: boolean;
}

type Status = DynamicStatus | null | undefined;

/** What people write, and numbers that are dialled or compared as they are. */
const texts = [
  'imInlineText',
  'imResponseText',
  'cliNumber',
  'destinationNumber',
  'selectedRemoteExtension',
] as const;

export function readStatus(wire: DynamicStatus): DynamicStatus {
  const named = withTexts(withShortName(wire), ...texts);
  const { deviceSettings, availabilities, destinationIds, forwardList } = wire;
  return {
    ...withNumbers(withFlags(named, 'isEditable', 'userDefinedRE'), 'id', 'callSourceId'),
    deviceSettings: { deviceSetting: asList(deviceSettings?.deviceSetting) },
    availabilities: { availability: asList(availabilities?.availability) },
    destinationIds: { destinationId: asList(destinationIds?.destinationId).map(Number) },
    forwardList: { forward: asList(forwardList?.forward).map((each) => withNumbers(each, 'destinationId')) },
  };
}

export const blocksCalls = (status: Status): boolean =>
  Boolean(status?.deviceSettings?.deviceSetting?.includes('DoNotDisturb'));

export const offers = (status: Status, what: 'AvailableCall' | 'AvailableIM' | 'AvailableVideo'): boolean =>
  Boolean(status?.availabilities?.availability?.includes(what));

/** The ids of the destinations that ring. */
export const ringing = (status: Status): readonly number[] => status?.destinationIds?.destinationId ?? [];

/** Internal and external callers are forwarded alike. */
export const forwardsTo = (busy: number, noAnswer: number): { forward: Forward[] } => ({
  forward: forwardTypes.map((type) => ({
    destinationId: type.startsWith('ForwardBusy') ? busy : noAnswer,
    type,
  })),
});

export const forwardOf = (status: Status, when: 'Busy' | 'NoAns'): number =>
  status?.forwardList?.forward?.findLast(({ type }) => type?.startsWith(`Forward${when}`))?.destinationId ??
  PBX_DEFAULT;
