import { html } from 'lit';
import { services } from '../../services/index.ts';
import '../../ui-kit/avatar.ts';

/** A user's picture. `size` names one of those that the directory has. */
export function avatarOf(
  userId: string,
  name: string,
  initialsPixelFontSize: number,
  size: '50' | '150' = '50',
) {
  return html`<vx-avatar
    .userId=${userId}
    .name=${name}
    .imgSrc=${services.directory.avatars.get(userId)?.[size] ?? services.directory.getAvatar(userId)}
    .initialsPixelFontSize=${initialsPixelFontSize}
  ></vx-avatar>`;
}
