/*
 * Answers the servlet's requests, which name their operation in a JSON body. The body is parsed
 * while resolving, so that the operation has its name early, but refusals wait until run. A
 * request then passes three checks in order: a well-formed body, a known method, and the class
 * that belongs to it. Results and errors both travel inside the JSON answer.
 */
import { isEqual, omitBy } from 'es-toolkit';
import { calendarOperations } from './operations/calendar.ts';
import type { Operation as Work } from '../front/front.ts';
import { json, type Answer } from '../front/messages.ts';
import { accountOperations } from './operations/account.ts';
import { directoryOperations } from './operations/directory.ts';
import { AppError, type Context, type Operations, type Req } from './operations/operation.ts';
import { phoneOperations } from './operations/phones.ts';
import { statusOperations } from './operations/status.ts';
import { voicemailOperations } from './operations/voicemail.ts';
import { groupOperations } from './operations/groups.ts';
import { ringGroupOperations } from './operations/ring-groups.ts';

/**
 * Where two groups share a name, the later spread wins.
 */
const operations: Operations = {
  ...accountOperations,
  ...directoryOperations,
  ...groupOperations,
  ...phoneOperations,
  ...statusOperations,
  ...ringGroupOperations,
  ...calendarOperations,
  ...voicemailOperations,
};

const model = 'com.vorlund.kvt.ws.model.';

/** The classes whose names differ from their methods'. */
const oddClasses: Record<string, string> = {
  synchronizeDirectoryContacts: `${model}SynchronizeContacts`,
  getTerminalData: `${model}GetCtiDevices`,
  ...Object.fromEntries(
    Object.keys(calendarOperations).map((name) => [
      name,
      `com.vorlund.calstatus.client.model.${name[0]!.toUpperCase()}${name.slice(1)}`,
    ]),
  ),
  getQxmMessages: 'qxviewservice.StartSessionRequest',
  getQxmMessageUrl: 'qxviewservice.GetMessageUrlRequest',
  markVoiceMessageRead: 'qxviewservice.MarkVoiceMessageRead',
  deleteQxmMessage: 'qxviewservice.DeleteMessageRequest',
  changeMailboxPin: 'qxviewservice.ChangeMailboxPin',
};

/**
 * An ordinary method takes the prefix and a capital: getX becomes GetX under the model package.
 * The table is asked first.
 */
const classOf = (method: string) =>
  oddClasses[method] ?? `${model}${method[0]?.toUpperCase()}${method.slice(1)}`;

/**
 * Finds the operation for a servlet request. All have the same address: the body names the operation, and the
 * answer's status is always 200.
 */
export function resolveServlet(body: string, enter: () => Context): Work {
  const request = read(body);
  const name = request?.method ?? 'JsonServlet';
  return {
    name,
    run: () => {
      // Stays outside the try block of the function below, so an error thrown here reaches the
      // caller and isn't turned into a servererror.
      const context = enter();
      if (!request) return refuse('The body is no compact JSON text in ASCII with class, method and req');
      // A plain lookup would also find inherited names, such as toString, and run them as
      // operations.
      const operation = Object.hasOwn(operations, name) ? operations[name] : undefined;
      if (!operation) {
        context.company.log(`Not answered: ${request.class} ${name}`);
        return json({ result: {} });
      }
      if (request.class !== classOf(name)) return refuse(`${request.class} has no method ${name}`);
      return run(operation, context, request.req);
    },
  };
}

async function run(operation: Operations[string], context: Context, req: Req): Promise<Answer> {
  try {
    // Operations without a result answer with an empty object. Only top-level entries that equal
    // an empty list are dropped; empty strings and nested empty lists stay.
    const result = (await operation(context, req)) ?? {};
    // Lists without an entry are left out.
    return json({ result: omitBy(result, (value) => isEqual(value, [])) });
  } catch (error) {
    const { message } = error as Error;
    // Only an AppError carries a code for the client. Other errors are reported as an invalid
    // request with their message.
    if (!(error instanceof AppError)) return refuse(message);
    return json({ apperror: { code: error.code, message: { parameters: { parameter: [message] } } } });
  }
}

const refuse = (message: string) => json({ servererror: { code: 'INVALID_REQUEST', message } });

/** Reads a body. Clients must write compact JSON in ASCII, with escapes for all other characters. */
function read(body: string): { class: string; method: string; req: Req } | undefined {
  try {
    const request = JSON.parse(body);
    const exact = JSON.stringify(request).replace(
      /[\u0080-\uffff]/g,
      (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`,
    );
    // Rewriting the parsed value must give the very same text. A space after a colon, a raw é, an
    // escape in upper case or a repeated key therefore fails.
    return exact === body && typeof request.method === 'string' && request.req ? request : undefined;
  } catch {
    // Also reached for the body null, which parses but has no method to read.
    return undefined;
  }
}
