import { asFile, binaryContent, type BinaryContent } from '../runtime/binary.ts';
import { send, topicClient } from '../runtime/client.ts';
import type { Params } from '../runtime/table.ts';
import { common } from './chat-service.g.ts';
import type { ChatCalls } from './records.ts';

/** Conversations and streams, their members, messages and files. */
export class ChatService extends topicClient<typeof common, ChatCalls>(
  'Chat',
  'platform-api-conversations',
  common,
) {
  getAttachmentBinary(params: Params<typeof common.getAttachment>): Promise<BinaryContent> {
    return send(this, 'getAttachment', common.getAttachment, asFile(params)).then(binaryContent);
  }

  /** Set the file's type as "content-type" in `options.headers`. */
  updateAttachmentBinary(params: Params<typeof common.updateAttachment>) {
    return this.updateAttachment(asFile(params));
  }
}
