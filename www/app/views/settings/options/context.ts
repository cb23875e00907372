import type { Dialable } from '../../../calls/dial/constants.ts';
import type { CalendarOptions } from './calendar.ts';
import type { ContactSources } from './contact-sources.ts';

/** What the rows depend on besides the settings and the models. It lasts as long as the settings are open. */
export interface Context {
  /** Without a connection, what needs the server is grey. */
  isOffline: boolean;
  /** Whether the extended settings are unlocked for today. */
  isExtended: boolean;
  /** The phones to call with, once they are known. */
  dialables?: readonly Dialable[];
  /** Whether the system starts the app, once that is known. */
  autoStart?: boolean;
  calendar: CalendarOptions;
  contactSources: ContactSources;
}
