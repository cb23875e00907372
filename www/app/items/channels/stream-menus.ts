import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { Ferrun } from '../../cloud/index.ts';
import { isBasicUser } from '../../server/user/rights.ts';
import { CustomContextMenuOptions as kinds } from '../../widgets/menus/context-menu-options.ts';
import { deleteSwipe } from '../person/person-actions.ts';
import type { ContextAction, QuickLaunchOption, SelectInfo, SwipeAction } from '../records.ts';
import type { StreamContent } from './stream-content.ts';

/** The two ways into a channel: to write, and to meet. */
function waysIn(self: StreamContent, info?: SelectInfo, search?: boolean) {
  if (isBasicUser() || self.requiresAcceptButton()) return [];
  const { DavavaStream, DavavaChannelMeet } = Locale.S;
  const disabled = kivo.app.launchedWithoutServer;
  return [
    {
      optionType: kinds.chat,
      label: DavavaStream,
      icon: 'chat',
      disabled: false,
      fn: () => self.startStream(info, search),
    },
    {
      optionType: kinds.meet,
      label: DavavaChannelMeet,
      icon: 'meeting',
      disabled,
      fn: () => self.startMeet(info, search),
    },
  ] as const;
}

export function quickLaunchFor(
  self: StreamContent,
  info?: SelectInfo,
  search?: boolean,
): QuickLaunchOption[] {
  return waysIn(self, info, search).map(({ label, disabled, ...way }) => ({
    ...way,
    name: label,
    tooltipText: label,
    greyedOut: disabled,
    spawnedBy: 'Stream',
  }));
}

export function communicationActions(
  self: StreamContent,
  info?: SelectInfo,
  search?: boolean,
): ContextAction[] {
  const disabled = !self.getContacts().some(({ primaryEmail }) => primaryEmail);
  return [
    ...waysIn(self, info, search),
    {
      optionType: kinds.email,
      label: Locale.S.DefaultEmailField,
      icon: 'mail',
      disabled,
      fn: () => self.sendEmail(),
    },
  ];
}

export function contextualActions(self: StreamContent, info?: SelectInfo): ContextAction[] {
  const { LeaveStream, DavavaHeaderEdit } = Locale.S;
  const disabled = kivo.app.launchedWithoutServer;
  const leave: ContextAction = {
    optionType: kinds.remove,
    label: LeaveStream,
    icon: 'leave',
    disabled,
    fn: () => self.deleteStream(),
  };
  if (self.requiresAcceptButton()) return [leave];
  return [
    leave,
    {
      optionType: kinds.edit,
      label: DavavaHeaderEdit,
      icon: 'edit',
      disabled,
      fn: () => self.renameItem(info?.origin?.el),
    },
    ...(Ferrun.getIsEnabled() ? [] : self.getHomeActionFunction()),
  ];
}

export function leaveSwipe(self: StreamContent): SwipeAction {
  return {
    ...deleteSwipe((swipe) => void self.deleteStream(swipe)),
    label: Locale.S.Leave,
    defaultIcon: 'leave',
    activeIcon: 'leave',
  };
}
