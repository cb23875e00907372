import { randomInt } from 'es-toolkit';
import { build } from '../core/build.ts';
import { LOG } from '../core/log.ts';
import { SERVICES } from '../server/services/index.ts';
import { USER } from '../server/user/index.ts';
import { auditRecord, isComplete } from './audit-record.ts';
import { isVirtual } from './configuration.ts';
import { TAG, type AuditEvent } from './constants.ts';
import { helper } from './helper-launch.ts';
import { locationReference } from './reference.ts';

/** Longest random delay in ms, so that many clients don't report the same event at once. */
const SPREAD = 2000;
const RESEND_TIME = 5000;

/** Tells the server of a location request, an update or an emergency call. Nobody waits for it. */
export function raybaumAuditLog(event: AuditEvent): void {
  setTimeout(() => send(event), event === 'emergency' ? 0 : randomInt(SPREAD + 1));
}

function send(event: AuditEvent): void {
  const isPhone = Boolean(build.android || build.ios);
  const time = Date.now();
  const record = auditRecord(event, {
    time,
    contactId: USER.account.contactID,
    os: build.os,
    buildNumber: build.appVersionBuildTC,
    isPhone,
    isVirtual: isVirtual(USER.account),
    helper,
    reference: locationReference() ?? null,
  });
  if (!isComplete(record, isPhone)) {
    return LOG.d(TAG, `raybaumAuditLog- unable to send request: ${JSON.stringify(record)}`);
  }
  LOG.d(TAG, `raybaumAuditLog- Current Time: ${time}, EventType: ${event}`);
  const post = () => SERVICES[isPhone ? 'virtualRaybaumAuditLog' : 'raybaumAuditLog'](record, 'POST');
  const note = (what: string) => () => LOG.d(TAG, `raybaumAuditLog- ${what}: ${event}`);
  post().then(note('stored successfully'), () => {
    note('retry eventType')();
    setTimeout(() => post().then(note('retry stored successfully'), note('retry failed')), RESEND_TIME);
  });
}
