import { asFile, binaryContent, type BinaryContent } from '../runtime/binary.ts';
import { send, topicClient } from '../runtime/client.ts';
import type { Params } from '../runtime/table.ts';
import { common } from './media-service.g.ts';

/** Calls, conferences, numbers, recordings and the account's audio files. */
export class MediaService extends topicClient('Media', 'platform-api-media', common) {
  getPromptBinary(params: Params<typeof common.getPrompt>): Promise<BinaryContent> {
    return send(this, 'getPrompt', common.getPrompt, asFile(params)).then(binaryContent);
  }

  /** Set the file's type as "content-type" in `options.headers`. */
  updatePromptBinary(params: Params<typeof common.updatePrompt>) {
    return this.updatePrompt(asFile(params));
  }
}
