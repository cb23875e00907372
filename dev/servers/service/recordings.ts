import type { Company } from '../company/company.ts';
import { faxPage } from '../company/fax.ts';
import { hum } from '../company/hum.ts';
import { markRead } from '../company/mailbox.ts';
import { Refusal, type Answer } from '../front/messages.ts';

/** The file for the secret in an address. Fetching it marks the message as read, unless clients do that themselves. */
export function recordingFile(company: Company, secret: string): Answer {
  const offered = company.recordings.get(secret);
  if (!offered) throw new Refusal(404, 'There is no such message');
  const { person, recording } = offered;
  if (company.voiceMailType !== 'DUVO') markRead(company, person, recording);
  const { fax, callerID, length } = recording;
  if (fax) return { headers: { 'Content-Type': 'application/pdf' }, body: faxPage(`Fax from ${callerID}`) };
  return {
    headers: { 'Content-Type': 'audio/mpeg;charset=UTF-8' },
    body: hum(Number(callerID) || 1, length),
  };
}

/** The page of a voicemail server with a web interface. */
export const webMailbox: Answer = {
  headers: { 'Content-Type': 'text/html; charset=utf-8' },
  body: `<!doctype html><html lang="en"><title>Mailbox</title><body style="font-family: system-ui; padding: 1em">
<h1>Northlight mailbox</h1><p>This page is the voicemail server's own.</p></body></html>`,
};
