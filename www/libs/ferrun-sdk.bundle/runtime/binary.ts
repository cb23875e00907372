import { Http, type HttpResponse } from './http.ts';
import type { CallOptions } from './requester.ts';

/** A file from a service. */
export interface BinaryContent {
  type?: string;
  /** The unread stream. For a textual type, the text; for JSON, the parsed value. */
  stream: unknown;
  /** The file's bytes, unless `stream` is a stream. */
  bytes?: ArrayBuffer;
}

export const binaryContent = ({ headers, body, bytes }: HttpResponse): BinaryContent => ({
  type: headers[Http.contentTypeHeader],
  stream: body,
  bytes,
});

/** Adds the option to send and receive a file's bytes unchanged. */
export const asFile = <T extends { options?: CallOptions }>(params: T): T => ({
  ...params,
  options: { ...params.options, keepBytes: true },
});
