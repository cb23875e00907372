import type { AuditEvent } from './constants.ts';

/** What is true at the moment at which a record is sent. */
export interface AuditFacts {
  time: number;
  contactId: string | undefined;
  os: string;
  buildNumber: string;
  isPhone: boolean;
  isVirtual: boolean;
  helper: { instanceId?: string | undefined; version?: string | undefined; isOpen: boolean };
  reference: string | null;
}

const NONE = 'No location URI';

export function auditRecord(event: AuditEvent, facts: AuditFacts) {
  const deviceId = facts.isVirtual ? 'VIRTUAL ENVIRONMENT' : facts.helper.instanceId;
  return {
    addressUuid: facts.contactId,
    uniqueDeviceId: facts.isPhone ? null : deviceId,
    clientType: facts.os,
    ...eventMembers(event, facts),
    vnhInfo: helperInfo(facts),
  };
}

/** The server must know whose record it is, and from which computer. */
export function isComplete(record: ReturnType<typeof auditRecord>, isPhone: boolean): boolean {
  return Boolean(record.addressUuid && record.clientType && (isPhone || record.uniqueDeviceId));
}

function eventMembers(event: AuditEvent, { time, reference }: AuditFacts): object {
  if (event === 'update') return { updateTime: time, locationUri: reference };
  if (event === 'emergency') return { locationUriSent: reference || NONE, emergencyNumberCallTime: time };
  return { requestTime: time, locationUri: reference || NONE, ...(!reference && { iconTime: time }) };
}

function helperInfo({ buildNumber, helper, isPhone, isVirtual }: AuditFacts): string {
  const version = helper.version && !isVirtual ? `, VNH -  ${helper.version}` : '';
  const warning = isPhone || isVirtual || helper.isOpen ? '' : ' VNH NOT RUNNING';
  return `Build - ${buildNumber}${version}${warning}`;
}
