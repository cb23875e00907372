import { kindOf, type Kind, type NoticeName } from '../../core/notice-kinds.ts';
import { get } from '../../core/settings/lookup.ts';
import type { NoticeOptions } from '../plugin/notices.ts';

export type NoticeId = string | number;

export interface Entry {
  type: Kind;
  id: NoticeId;
  /** Whom or what it is about, usually a name. */
  text: string;
  options: NoticeOptions & { message?: string; bounceType?: number };
}

export const settingsNamespace = {
  notify: 'notify',
  notification: 'notification',
  flashTaskbar: 'flashtaskbar',
  audibleRinging: 'audibleRinging',
} as const;

type Namespace = 'notification' | 'flashtaskbar' | 'audibleRinging';

/** What the user has chosen for a kind. Only `false` switches something off. */
export function getNotificationSetting(kind: NoticeName, namespace: Namespace): boolean | undefined {
  const { setting } = kindOf(kind);
  const name = typeof setting === 'string' ? setting : kind;
  return get(namespace === 'notification' ? `notify.${name}` : `notify.${name}.${namespace}`);
}
