import { isPlainPage } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { COMMS } from '../../server/http/index.ts';
import { credentialFor } from '../../server/http/server.ts';
import { shownAddress } from './address.ts';
import { PlaybackError, VoicemailLoadError } from './errors.ts';
import { TAG } from './state.ts';

interface LoadOptions {
  /** From 0 to 1. Stays 0 where the server doesn't tell the length. */
  onProgress?(fraction: number): void;
  signal?: AbortSignal;
}

/** A message's audio. Rejects with a `VoicemailLoadError`, or with the signal's reason. */
export async function loadVoicemail(url: string, options: LoadOptions = {}): Promise<Blob> {
  LOG.d(TAG, `loading voicemail from url: ${shownAddress(url)}`);
  try {
    const audio = audioIn(await request(url, options));
    LOG.d(TAG, 'voicemail loaded');
    return audio;
  } catch (error) {
    if (error instanceof VoicemailLoadError) LOG.e(TAG, error.message);
    throw error;
  }
}

async function request(url: string, { onProgress, signal }: LoadOptions): Promise<XMLHttpRequest> {
  const xhr = COMMS.newRequest();
  await COMMS.openXHR(
    xhr,
    'GET',
    isPlainPage() ? `${location.origin}/?kivourl=${encodeURIComponent(url)}` : url,
  );
  signal?.throwIfAborted();
  const credential = credentialFor(url);
  if (credential) xhr.setRequestHeader('Authorization', credential);
  xhr.responseType = 'blob';
  xhr.onprogress = ({ loaded, total }) => onProgress?.(total > 0 ? loaded / total : 0);
  signal?.addEventListener('abort', () => xhr.abort(), { once: true });
  return new Promise((resolve, reject) => {
    xhr.onload = () => resolve(xhr);
    xhr.onabort = () => reject(signal?.reason);
    xhr.onerror = ({ type }) =>
      reject(new VoicemailLoadError(`voicemail failed to download: ${type}`, PlaybackError.REQUEST_FAILED));
    xhr.send();
  });
}

function audioIn({ status, response }: XMLHttpRequest): Blob {
  const { NOT_FOUND, REQUEST_FAILED_OR_DELETED, EMPTY_RESPONSE, INVALID_TYPE } = PlaybackError;
  const body = response as Blob | null;
  if (status === 404) throw new VoicemailLoadError('voicemail not found', NOT_FOUND);
  if (status !== 200)
    throw new VoicemailLoadError(`voicemail failed to load with status ${status}`, REQUEST_FAILED_OR_DELETED);
  if (!body?.size) throw new VoicemailLoadError('request returned an empty response', EMPTY_RESPONSE);
  // Servers may add the charset that they name with all answers.
  if (body.type.split(';')[0] !== 'audio/mpeg')
    throw new VoicemailLoadError(`response returned invalid type: ${body.type}`, INVALID_TYPE);
  return body;
}
