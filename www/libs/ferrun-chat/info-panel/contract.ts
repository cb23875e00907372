import type { Inputs } from '../../elements/bridge.ts';
import type { AnalyticEvent } from '../records/analytics.ts';
import type { FileType } from './file-types.ts';

/** The properties of `ferrun-chat-info`, in the order in which those that were assigned early are handed over. */
export const inputs = {
  title: 'state',
  titleAction: 'state',
  hideCloseButton: 'state',
  getParticipantsFromChatComponent: 'state',
  buttons: 'state',
  notificationSettings: 'state',
  about: 'state',
  aboutButtons: 'state',
  actions: 'state',
  downloadAttachmentOverride: 'state',
  config: 'state',
  conversationId: 'command',
} as const satisfies Inputs;

/** The events of `ferrun-chat-info`, each with its detail. */
export interface Outputs {
  onClose: void;
  /** An action's key; "invite" for the button below the members. */
  onAction: string;
  onInfoAboutButtonClick: string;
  onParticipantClick: string;
  onCallClick: string;
  onEmailClick: string;
  onPreferencesClick: void;
  optInOrOutClick: void;
  unmuteDMClick: void;
  /** `muteUntil` is null for a conversation that is muted without an end. */
  muteDMClick: { conversationId: string; muteUntil: Date | null };
  reloadSettingsClick: void;
  onEditStream: string;
  onAnalyticEvent: AnalyticEvent;
  onGoToAttachmentMessage: string;
  onFullScreenPreview: { attachmentId: string; type: FileType };
}

/** A named icon, or else a picture file. */
export interface Pictured {
  imgName?: string | undefined;
  imgSrc?: string | undefined;
}

/** A tab. */
export interface InfoButton extends Pictured {
  type: 'participants' | 'allAttachments' | 'images' | 'notifications' | 'generic' | (string & {});
  title?: string;
}

export interface InfoAboutItem {
  title: string;
  description: string;
}

export interface InfoAboutButton extends Pictured {
  key: string;
  title: string;
}

export interface InfoAction {
  title: string;
  key: string;
  color?: string;
  imgSrc?: string;
}

export interface InfoNotificationSettings {
  optedInStreams?: string[];
  mutedDirects?: { conversationId: string; muteUntil: Date | string | null }[];
}

type Switch =
  | 'activateEmailClick'
  | 'activatePhoneClick'
  | 'addPeopleButton'
  | 'editStreamButton'
  | 'isUlmetAppSettingsError'
  | 'showAttachmentOptionsDelete'
  | 'showAttachmentOptionsPreview'
  | 'showParticipantPointer';

export interface InfoConfig extends Partial<Record<Switch, boolean>> {
  /** The most streams that may be opted in, and the most other conversations that may be muted. */
  maxNotificationSettings?: number;
  /** The text below the name on a person's card. */
  singleParticipantReason?: string;
}
