import { Http, type HttpResponse } from './http.ts';
import type { CallOptions } from './requester.ts';

/** A file out of a service. */
export interface BinaryContent {
  type?: string;
  /** The unread stream; for a textual type its text, for JSON the parsed value. */
  stream: unknown;
  /** The file's own bytes where `stream` is no stream. */
  bytes?: ArrayBuffer;
}

export const binaryContent = ({ headers, body, bytes }: HttpResponse): BinaryContent => ({
  type: headers[Http.contentTypeHeader],
  stream: body,
  bytes,
});

/** The same parameters, with a file's bytes kept on both ways. */
export const asFile = <T extends { options?: CallOptions }>(params: T): T => ({
  ...params,
  options: { ...params.options, keepBytes: true },
});
