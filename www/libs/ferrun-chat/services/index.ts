import { ChatDatabaseService } from './cache/index.ts';
import { ChatConversationService } from './conversations.ts';
import { ChatAdminService } from './directory.ts';
import { ChatFerrunService } from './hub/index.ts';
import { ListSync } from './list-sync.ts';
import { Outbox } from './outbox.ts';
import { ChatAuthService } from './session.ts';
import { Uploads } from './uploads.ts';

/** What all of the library's elements share. Each is made when it is first used, and lives as long as the page. */
export class Services {
  readonly cache = new ChatDatabaseService();
  #hub?: ChatFerrunService;
  #session?: ChatAuthService;
  #directory?: ChatAdminService;
  #conversations?: ChatConversationService;
  #listSync?: ListSync;
  #outbox?: Outbox;
  #uploads?: Uploads;

  get hub(): ChatFerrunService {
    return (this.#hub ??= new ChatFerrunService(this.cache));
  }

  get session(): ChatAuthService {
    return (this.#session ??= new ChatAuthService(this.hub, this.cache));
  }

  get directory(): ChatAdminService {
    return (this.#directory ??= new ChatAdminService(this.hub, this.session, this.cache));
  }

  get conversations(): ChatConversationService {
    return (this.#conversations ??= new ChatConversationService(this.hub, this.session));
  }

  get listSync(): ListSync {
    return (this.#listSync ??= new ListSync(this));
  }

  get outbox(): Outbox {
    return (this.#outbox ??= new Outbox(this));
  }

  get uploads(): Uploads {
    return (this.#uploads ??= new Uploads(this));
  }
}

export const services = new Services();
