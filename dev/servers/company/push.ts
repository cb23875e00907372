import type { Company } from './company.ts';
import type { Person } from './people.ts';
import type { Session } from './sessions.ts';

/** How a device is reached while it has no link. */
export interface PushRegistration {
  person: Person;
  clientId: string;
  serviceType: string;
  token: string;
  /** The events that the device wants. */
  filter: string[];
}

const serviceTypes = ['FCM', 'APN', 'APNV'];

/** A device has one of each type: a new one takes the place of the old. */
export function enablePushService(company: Company, { person }: Session, message: Record<string, any>): void {
  const { clientId, serviceType, serviceInfo: token, enableFlag, filter } = message;
  if (!clientId || !token || !serviceTypes.includes(serviceType))
    return company.log(`A push registration of ${person.login} is refused`);
  const key = `${clientId} ${serviceType}`;
  if (!enableFlag) return void company.pushRegistrations.delete(key);
  company.pushRegistrations.set(key, { person, clientId, serviceType, token, filter: filter?.filter ?? [] });
}

/** Sends a chat frame down the line of a device that wants them. */
export function pushChat(company: Company, session: Session, frame: string): void {
  for (const { person, clientId, token, filter } of company.pushRegistrations.values()) {
    if (person === session.person && clientId === session.key && filter.includes('chat'))
      company.cloud.publisher.pushFrame(token, frame);
  }
}
