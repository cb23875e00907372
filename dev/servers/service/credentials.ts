import type { Company } from '../company/company.ts';
import { letIn } from '../company/cloud.ts';
import type { Person } from '../company/people.ts';
import { Refusal, type Incoming } from '../front/messages.ts';

/** The person who has sent the request, by "Basic" credentials: user and password, separated by the first ":". */
export function personOf(company: Company, { headers }: Incoming): Person {
  const [, code = ''] = /^Basic (\S+)$/.exec(headers.authorization ?? '') ?? [];
  const [, name = '', password = ''] = /^([^:]*):(.*)$/s.exec(Buffer.from(code, 'base64').toString()) ?? [];
  const person = letIn(company, name, password);
  if (!person) throw new Refusal(401, 'Unknown user or wrong password');
  return person;
}
