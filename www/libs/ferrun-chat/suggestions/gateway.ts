// The suggestion gateway, which keeps feedback and archives.
import { pathSegment } from '../cards/actions/addresses.ts';
import { services } from '../services/index.ts';
import { getSdkConfig } from '../services/sdk-config.ts';
import type { SuggestionEntry } from './entries.ts';
import type { Answer } from './results.ts';

export type CorrectnessLevel = 'FULLY_CORRECT' | 'PARTIALLY_CORRECT' | 'NOT_CORRECT';

const timeLimit = 30_000;

/** A path from ids. They come from a message, and must not steer a request that bears the user's token. */
export function pathOf(...ids: string[]): string {
  const segments = ids.map(pathSegment);
  if (segments.includes(undefined)) throw new Error('An id is no part of a path');
  return `/${segments.join('/')}`;
}

async function request(method: string, path: string, body: object): Promise<Response> {
  const config = getSdkConfig();
  // The token is read from the store, as the host renews it without telling the library.
  const token = await config.authentication.getToken();
  return fetch(config.createServiceUrl({ service: 'gcp-gateway', version: '2018-05-27' }) + path, {
    method,
    headers: { 'Content-Type': 'application/json', Authorization: token?.access_token ?? '' },
    body: JSON.stringify(body),
    redirect: 'error',
    signal: AbortSignal.timeout(timeLimit),
  });
}

export async function postFeedback(
  conversationId: string,
  { body: { gcpProjectId } }: SuggestionEntry,
  { answerRecord }: Answer,
  correctnessLevel: CorrectnessLevel,
): Promise<void> {
  const recordId = answerRecord.split('/').at(-1)!;
  const path = pathOf('conversations', conversationId, 'projects', gcpProjectId, 'feedback', recordId);
  const send = () =>
    request('POST', path, { correctnessLevel, mask: { paths: ['answer_feedback.correctness_level'] } });
  let answer = await send();
  if (answer.status === 401) {
    await services.session.refreshToken();
    answer = await send();
  }
  if (!answer.ok) throw new Error(`Status ${answer.status}`);
}

export async function putArchived(conversationId: string, entry: SuggestionEntry): Promise<void> {
  const answer = await request('PUT', pathOf('conversations', conversationId, 'messages', entry.messageId), {
    projectId: entry.body.gcpProjectId,
    body: {
      contentType: 'application/vnd.vorlund.cc.suggestions.metadata',
      body: entry.bodyText,
      tag: 'archived',
    },
  });
  if (!answer.ok) throw new Error(`Status ${answer.status}`);
}
