import type { Company } from '../company/company.ts';
import { letIn } from '../company/cloud.ts';
import type { Person } from '../company/people.ts';
import { Refusal, type Incoming } from '../front/messages.ts';

/** Whose request it is, by "Basic" and user and password, parted at the first ":". */
export function personOf(company: Company, { headers }: Incoming): Person {
  const [, code = ''] = /^Basic (\S+)$/.exec(headers.authorization ?? '') ?? [];
  const [, name = '', password = ''] = /^([^:]*):(.*)$/s.exec(Buffer.from(code, 'base64').toString()) ?? [];
  const person = letIn(company, name, password);
  if (!person) throw new Refusal(401, 'Unknown user or wrong password');
  return person;
}
