import type { CloudUser, Entity } from '../../ferrun-sdk.bundle/admin/records.ts';

/** A picture's address for each size. */
export type Avatars = Record<string, string>;

/** A user, contact or client as the directory keeps them. */
export interface ChatPrincipal {
  principalId: string;
  entityType: string;
  name?: string | undefined;
  email?: string | undefined;
  avatars: Avatars | null;
  phone?: string | null | undefined;
  mobile?: string | null | undefined;
  extension?: string | undefined;
}

export const avatarsOf = (avatar?: string): Avatars | null => (avatar ? { 50: avatar, 150: avatar } : null);

export const convertUserToChatPrincipal = (user: CloudUser, useNicknames = false): ChatPrincipal => ({
  principalId: user.userId,
  entityType: 'user',
  name: (useNicknames && user.nickName) || user.name || user.displayName,
  email: user.email,
  avatars: user.avatars ?? null,
  phone: user.phoneVerified ? user.phone : null,
  mobile: user.mobileVerified ? user.mobile : null,
  extension: user.extension,
});

export const convertEntityToChatPrincipal = (entity: Entity): ChatPrincipal => ({
  principalId: entity.entityId,
  entityType: entity.entityType,
  name: entity.name,
  email: entity.email,
  avatars: avatarsOf(entity.avatar),
});
