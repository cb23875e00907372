import type { ItemCollection } from '../runtime/utils.ts';

/** A person's record in the platform's directory. */
export interface CloudUser {
  userId: string;
  email?: string;
  name?: string;
  displayName?: string;
  nickName?: string;
  firstName?: string;
  lastName?: string;
  /** Missing or empty if there is no photo. */
  photoUrl?: string;
  /** The photo's addresses by size. */
  avatars?: Record<string, string>;
  phone?: string;
  phoneVerified?: boolean;
  mobile?: string;
  mobileVerified?: boolean;
  extension?: string;
  /** In some records only. Never log it. */
  sipPassword?: string;
}

/** A user, contact, group or client in the directory's combined view. */
export interface Entity {
  entityId: string;
  entityType: 'contact' | 'client' | (string & {});
  name?: string;
  email?: string;
  avatar?: string;
}

export interface AdminCalls {
  getUser: { result: CloudUser };
  getUsers: { result: ItemCollection<CloudUser> };
  getEntities: { result: ItemCollection<Entity> };
}
