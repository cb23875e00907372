import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import type { HttpFailure, ServerError } from '../../server/errors.ts';
import { COMMS } from '../../server/http/index.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';
import { NOT_OFFERED } from './state.ts';
import { refusalIn } from '../../server/errors.ts';

// Requests that the client service server answers for the service, on the user's behalf.

const REST = '/kvt/rest/api/v1/';

export function bridgeRequest(path: string, counter: string): Promise<unknown> {
  return bridge('GET', path, counter);
}

export function bridgePost(path: string, body: unknown, counter: string): Promise<unknown> {
  return bridge('POST', path, counter, body);
}

export function bridgePostDelete(path: string, counter: string): Promise<unknown> {
  return bridge('DELETE', path, counter);
}

/** Rejects if the server doesn't offer the operation. */
export async function offered<Answer>(request: Promise<unknown>): Promise<Answer> {
  const answer = await request;
  if (answer === NOT_OFFERED) throw new Error('Server has returned a 501 error');
  return answer as Answer;
}

async function bridge(method: string, path: string, counter: string, body?: unknown): Promise<unknown> {
  const shown = body === undefined ? '' : ` : ${JSON.stringify(body)}`;
  LOG.d('davava', `bridged ${method.toLowerCase()}: ${path}${shown}`);
  try {
    return await COMMS.davavaRequest(REST + path, method, body, counter);
  } catch (error) {
    const { status, code, message } = failureOf(error);
    if (code === NOT_OFFERED) return NOT_OFFERED;
    const notice = noticeFor(status, code, message.trim().toLowerCase());
    if (notice) {
      showToast(notice, Locale.S.MeetingNotice);
      LOG.e('davava', `Error from server: ${code ?? status} ${message}`);
    }
    throw error;
  }
}

/** What the server has said with its refusal, as far as that can be read. */
export function failureOf(error: unknown): {
  status: number | undefined;
  code: number | undefined;
  message: string;
} {
  const { status } = (error as ServerError<HttpFailure> | undefined)?.data ?? {};
  const { code, message } = refusalIn(error) ?? {};
  return { status, code, message: String(message ?? '') };
}

/** Whether the user has heard of this failure from here. */
export function isTold(error: unknown): boolean {
  const { status, code, message } = failureOf(error);
  return noticeFor(status, code, message.trim().toLowerCase()) !== '';
}

function noticeFor(status: number | undefined, code: number | undefined, message: string): string {
  const { ServerTimeskewErrorForUser, MeetingEmailConfigError, MeetingServerErrorForUser } = Locale.S;
  if (code === 500 && message === 'timestamp clock skew') return ServerTimeskewErrorForUser;
  if (status !== 412 || message === 'zeb credentials not configured') return '';
  return code === 503 ? MeetingEmailConfigError : MeetingServerErrorForUser;
}
