import type { Company } from './company.ts';
import type { Person } from './people.ts';
import type { Session } from './sessions.ts';

/** How to reach a device while it has no link. */
export interface PushRegistration {
  person: Person;
  clientId: string;
  serviceType: string;
  token: string;
  /** The events that the device wants. */
  filter: string[];
}

const serviceTypes = ['FCM', 'APN', 'APNV'];

/** Registers a device for push. A new registration replaces the earlier one of the same type. */
export function enablePushService(company: Company, { person }: Session, message: Record<string, any>): void {
  const { clientId, serviceType, serviceInfo: token, enableFlag, filter } = message;
  if (!clientId || !token || !serviceTypes.includes(serviceType))
    return company.log(`A push registration of ${person.login} is refused`);
  const key = `${clientId} ${serviceType}`;
  if (!enableFlag) return void company.pushRegistrations.delete(key);
  company.pushRegistrations.set(key, { person, clientId, serviceType, token, filter: filter?.filter ?? [] });
}

/** Pushes a chat frame to the device, if it wants those. */
export function pushChat(company: Company, session: Session, frame: string): void {
  for (const { person, clientId, token, filter } of company.pushRegistrations.values()) {
    if (person === session.person && clientId === session.key && filter.includes('chat'))
      company.cloud.publisher.pushFrame(token, frame);
  }
}
