/*
 * Draws a file's icon from its name alone. The extension becomes the label, and the file type
 * picks the class that colours it; a type without an entry in the table gets the plain class.
 */
import { html } from 'lit';
import { BaseElement, define } from '../../elements/base.ts';
import { getExtFromFileName, getFileTypeFromName, type FileType } from './file-types.ts';

const colours: Partial<Record<FileType, string>> = {
  pdf: 'pdf',
  psd: 'psd',
  ai: 'ai',
  powerpoint: 'ppt',
  xls: 'xls',
  doc: 'doc',
};

/** A file as a small page with a folded corner, in its type's colour and with its extension. */
class VxAttachmentIcon extends BaseElement {
  static override properties = { attachmentName: {} };

  /**
   * Only declared: a real class field would hide the accessor that Lit makes for the property, and
   * changes would no longer render.
   */
  declare attachmentName: string;

  protected override render() {
    // A name without a dot has no extension and leaves the label empty.
    const label = getExtFromFileName(this.attachmentName ?? '')?.toUpperCase() ?? '';
    const colour = colours[getFileTypeFromName(this.attachmentName ?? '')];
    return html`<div class=${colour ? `attachment-icon-${colour}` : 'attachment-icon'} aria-hidden="true">
      <div class="download-folder">
        <div class="download-fold"></div>
        <div class="download-extension ${label.length > 3 ? 'long-extension' : ''}">${label}</div>
      </div>
    </div>`;
  }
}

define('vx-attachment-icon', VxAttachmentIcon);
