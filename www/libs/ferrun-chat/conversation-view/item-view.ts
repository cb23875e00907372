import { deleteMessage } from '../message-item/acts/delete.ts';
import type { ItemSettings, ItemView } from '../message-item/view.ts';
import type { Message } from '../records/message.ts';
import { attachmentIdOf } from '../records/message-utils.ts';
import { log } from '../services/log.ts';
import type { Outputs } from './contract.ts';
import { goToMessage } from './list/search-and-jump.ts';
import { shareLocation } from './location.ts';
import { activateSelectMessagesMode, onSelectRemoveMessage } from './selection.ts';
import { retrySend, sendFromCard, sendLocalError } from './sending/send.ts';
import type { View } from './state.ts';
import { fullScreenImage, fullScreenPdf } from './viewer/viewer.ts';

const maxImageSize = 2 * 1024 * 1024;

/** The view as the message items see it. */
export function itemViewOf(view: View): ItemView {
  return {
    get maincontent() {
      return view.scrolling.scrollingContainer;
    },
    get participants() {
      return view.participants;
    },
    get reactions() {
      return view.reactions;
    },
    emit: (name, detail) => view.emit(name, detail as Outputs[typeof name]),
    redraw: () => view.redraw(),
    messageError: (report) => view.messageError(report),
    showWarning: (text) => view.showWarning(text),
    sendLocalError: (text) => sendLocalError(view, text),
    goToMessage: (target) => goToMessage(view, target),
    fullScreenImage: (file) => fullScreenImage(view, file),
    fullScreenPdf: (file) => fullScreenPdf(view, file),
    get edit() {
      return view.composer.edit;
    },
    set edit(edit) {
      view.composer.edit = edit;
    },
    keepEdit: (conversationId, edit) => view.composer.keepEdit(conversationId, edit),
    focusComposer: () => view.composer.focus(),
    quotedMessageChange: (cite) => view.composer.setQuote(cite),
    sendFromCard: (text, cite) => sendFromCard(view, text, cite),
    shareLocation: () => shareLocation(view),
    retrySend: ({ messageId }) => retrySend(view, messageId),
    deletePendingSend(message) {
      const isCopy = (other: Message) => other !== message && attachmentIdOf(other) === message.body;
      // The file has arrived all the same. Others may need it, and its own Delete asks first.
      if (view.messages.some(isCopy)) return view.services.outbox.delete(message.messageId);
      // Only logged when it fails: mostly, nothing has reached the service.
      return deleteMessage(message, (_textKey, ...problem) => log.error(...problem));
    },
    activateSelectMessagesMode: (on) => activateSelectMessagesMode(view, on),
    onSelectRemoveMessage: (isSelected, message) => onSelectRemoveMessage(view, isSelected, message),
  };
}

/** The items' settings: the same record as before while nothing has changed, as a new one redraws every item. */
export function itemSettingsOf(view: View, before: ItemSettings): ItemSettings {
  const { config, dateTimeLocale, selectMessagesMode, isOffline, textAreaDisabled } = view;
  const settings: ItemSettings = {
    config,
    dateTimeLocale,
    selectMessagesMode,
    isOffline,
    textAreaDisabled,
    maxImageSize,
    isRecording: view.composer.voice.isRecording,
    isSnapshot: view.paging.mode === 'snapshot',
    isSearch: view.paging.mode === 'search',
    noReadIndicators: view.isLargeParticipantLoad || Boolean(config?.hideReadIndicators),
    downloadAttachmentOverride: view.downloadAttachmentOverride,
    fullScreenPdfOverride: view.fullScreenPdfOverride,
  };
  const isSame = (Object.keys(settings) as (keyof ItemSettings)[]).every(
    (key) => settings[key] === before[key],
  );
  return isSame ? before : settings;
}
