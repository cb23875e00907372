import type { NotificationsService } from './notifications.ts';

/** What a client's service tells of on its topic. */
export class TopicFocusedNotify {
  notify?: NotificationsService;
  topic: string;

  constructor({ notify, topic }: { notify?: NotificationsService; topic: string }) {
    this.notify = notify;
    this.topic = topic;
  }
}
