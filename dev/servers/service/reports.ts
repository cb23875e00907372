import type { Report } from '../company/company.ts';
import { Refusal, type Answer } from '../front/messages.ts';
import type { RestContext } from './rest.ts';

/** Stores a user's report of a problem: a form with their text, the client's logs and other files. */
export async function takeReport({ company, person, incoming }: RestContext): Promise<Answer> {
  const headers = { 'Content-Type': incoming.headers['content-type'] ?? '' };
  const form = await new Response(new Uint8Array(incoming.bytes), { headers })
    .formData()
    .catch(() => undefined);
  if (!form?.has('error_briefdescription')) throw new Refusal(400, 'This is no report');

  const report: Report = { from: person.login, fields: {}, files: [] };
  for (const [name, value] of form) {
    if (typeof value === 'string') report.fields[name] = value;
    else report.files.push({ name: value.name, bytes: Buffer.from(await value.arrayBuffer()) });
  }
  company.reports.push(report);
  company.log(`Report from ${person.login}: ${report.fields.error_briefdescription}`);
  return {};
}
