// What a person does with a file in the list.
import { html } from 'lit';
import { attachmentDate } from '../helpers/dates.ts';
import { getBytesSize, getFileSize } from '../helpers/file-size.ts';
import {
  checkAndDeleteAttachmentMessage,
  deleteAttachment as deleteStoredFile,
  type Report,
} from '../message-item/acts/delete.ts';
import { getAttachmentDisplayName } from '../records/message-utils.ts';
import { downloadAttachment } from '../services/downloads.ts';
import { services } from '../services/index.ts';
import { t, translations } from '../services/texts.ts';
import { confirm } from '../ui-kit/confirmation.ts';
import type { Attachment } from './attachments.ts';
import { getFileTypeFromName } from './file-types.ts';
import type { InfoPanel } from './panel.ts';

/** In bytes. A file's size is compared as its text rounds it. */
const largestPreview = 2 * 1024 * 1024;

export function offersPreview({ config }: InfoPanel, { name, length = 0 }: Attachment): boolean {
  const type = getFileTypeFromName(name);
  const isSmall = Number(getBytesSize(getFileSize(length))) <= largestPreview;
  return Boolean(config?.showAttachmentOptionsPreview) && (type === 'pdf' || (type === 'image' && isSmall));
}

export function offersDelete({ config }: InfoPanel, { createdBy }: Attachment): boolean {
  const { allowEditDelete, userId } = services.session;
  return Boolean(config?.showAttachmentOptionsDelete && allowEditDelete) && createdBy === userId;
}

/** Reports a failure in the banners of the conversation view and of the panel, as hosts may show only one of them. */
const reportFor =
  (panel: InfoPanel): Report =>
  (textKey, logMessage, ...logParameters) => {
    const report = { exceptionLogEvent: { logMessage, logParameters }, errorMessage: t(textKey) };
    services.conversations.errorDialog$.next(report);
    panel.showError(textKey);
  };

export async function download(panel: InfoPanel, file: Attachment): Promise<void> {
  const save = panel.downloadAttachmentOverride ?? downloadAttachment;
  panel.showError('');
  try {
    await save({ conversationId: panel.id, attachmentId: file.name, name: getAttachmentDisplayName(file) });
  } catch (error) {
    const where = 'chat-info.component.downloadAttachment()';
    reportFor(panel)('wz_chat.downloadFailedTryAgain', `${where}: Error`, error);
  }
}

/** The text that tells when the file was shared, and by whom. */
export const originOf = ({ createdOn, createdBy }: Attachment): string =>
  t('wz_chat.attachmentDate', {
    date: attachmentDate(createdOn, translations.language),
    user: services.directory.getDisplayName(createdBy),
  });

const preview = (file: Attachment) =>
  html`<div class="info-file-preview">
    <vx-attachment-icon .attachmentName=${file.name}></vx-attachment-icon>
    <div>
      <b>${getAttachmentDisplayName(file)}</b>
      <p>${originOf(file)}</p>
    </div>
  </div>`;

/** Deletes a file. Its row stays until the service announces the deletion. */
export async function deleteAttachment(panel: InfoPanel, file: Attachment): Promise<void> {
  const where = 'chat-info.component.deleteAttachment()';
  const { id: conversationId } = panel;
  const isWanted = await confirm({
    title: t('wz_chat.deleteDialogMessageButton'),
    bodyText: t('wz_chat.deleteDialogAttachmentMessage'),
    preview: preview(file),
    okButtonText: t('wz_chat.deleteDialogAttachmentButton'),
    cancelButtonText: t('wz_chat.deleteDialogCancelButton'),
    signal: panel.content.signal,
  });
  if (!isWanted) return;
  const report = reportFor(panel);
  if (await deleteStoredFile(conversationId, file.name, report, where))
    await checkAndDeleteAttachmentMessage(conversationId, file.name, report);
}
