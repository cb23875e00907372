import { contentTypes } from '../records/content-types.ts';
import { isFailedMessage, isPendingMessage } from '../records/message-utils.ts';
import type { Message } from '../records/message.ts';
import type { Content } from './content/content.ts';
import type { ItemSettings } from './view.ts';

export type Control = 'reactions' | 'translate' | 'preview' | 'download' | 'reply' | 'suggestions' | 'more';
export type Entry = 'edit' | 'select' | 'info' | 'delete';

export interface Facts {
  message: Message;
  kind: Content['kind'];
  settings: ItemSettings;
  isMine: boolean;
  isMobile: boolean;
  isDelivered: boolean;
  hasTranslation: boolean;
  hasPdf: boolean;
  /** The kind of attachment: "image", "audio", "video" … */
  simpleType: string | undefined;
  allowEditDelete: boolean;
  participantCount: number;
}

const shown = <Name extends string>(tests: Record<Name, unknown>) =>
  (Object.keys(tests) as Name[]).filter((name) => tests[name]);

/** The bar's controls in their order. Without any there is no bar. */
export function controlsOf(facts: Facts): Control[] {
  const { message, kind, simpleType, isMobile, settings } = facts;
  const { config = {} } = settings;
  const isInert =
    ['whisper', 'system', 'error'].includes(kind) || isPendingMessage(message) || isFailedMessage(message);
  if (isInert || config.hideMessageOptions || config.smsMode) return [];

  const preview = facts.hasPdf && !isMobile && !config.hideMessageOptionsPreviewPdf;
  // All other files have a download button of their own.
  const isMedium = simpleType === 'image' || simpleType === 'video' || (simpleType === 'audio' && isMobile);
  const download = isMedium && !config.hideMessageOptionsDownload;
  const isBare =
    config.hideMessageOptionsReaction && config.hideMessageOptionsReply && !config.showGoToAiSuggestions;
  if (isBare && !preview && !download) return [];

  return shown({
    reactions: !config.hideMessageOptionsReaction,
    translate: facts.hasTranslation,
    preview,
    download,
    reply: !config.hideMessageOptionsReply,
    suggestions: config.showGoToAiSuggestions,
    more: hasMore(facts) && entriesOf(facts).length,
  });
}

function hasMore({ message, settings: { config = {} }, isMine, allowEditDelete, participantCount }: Facts) {
  if (participantCount === 2 && !isMine) return false;
  if (!config.hideMessageOptionsInfo) return true;
  const isEditable = message.contentType === contentTypes.TEXT && config.showMessageOptionsEdit;
  return isMine && allowEditDelete && (isEditable || config.showMessageOptionsDelete);
}

/** The more menu's entries in their order. */
export function entriesOf(facts: Facts): Entry[] {
  const { message, kind, isMine, isDelivered, settings } = facts;
  const { config = {}, isRecording } = settings;
  const mayChange = isMine && facts.allowEditDelete;
  const isWritten = message.contentType === contentTypes.TEXT || kind === 'quoted';
  return shown({
    edit: mayChange && isWritten && config.showMessageOptionsEdit,
    select:
      isMine &&
      isDelivered &&
      !isRecording &&
      config.showMessageOptionsSelect &&
      config.showMessageOptionsDelete,
    info: isDelivered && facts.participantCount > 1 && !config.hideMessageOptionsInfo,
    delete: mayChange && config.showMessageOptionsDelete,
  });
}
