import { fillPath, type Query } from './address.ts';
import { Config } from './config.ts';
import type { HttpResponse } from './http.ts';
import type { NotificationsService } from './notifications.ts';
import { ServiceRequester, type CallOptions, type RequesterParams } from './requester.ts';
import type { Operations, Params, Row, Rows } from './table.ts';
import { TopicFocusedNotify } from './topic.ts';
import { RequiredError } from './utils.ts';

export interface ClientParams extends Partial<RequesterParams> {
  /** Sends all requests. If it is given, the fields for making a new one are ignored. */
  serviceRequester?: ServiceRequester;
  notify?: NotificationsService;
}

interface Client {
  serviceRequester: ServiceRequester;
}

interface TopicClient extends Client {
  topicFocusedNotify: TopicFocusedNotify;
  notifications(): TopicFocusedNotify;
}

type ClassOf<T> = new (params?: ClientParams) => T;
type Extended<Base extends ClassOf<Client>, T extends Rows, C> = Omit<Base, 'prototype'> &
  (new (...params: ConstructorParameters<Base>) => InstanceType<Base> & Operations<T, C>);

/*
 * The classes are made inside these functions, as these exist before any module has run: the configuration makes
 * clients, and clients read the configuration.
 */

/** Makes the class of a service's client, with a method for each row of its table. */
export function client<const T extends Rows, C = {}>(
  service: string,
  rows: T,
): ClassOf<Client & Operations<T, C>> {
  class ServiceClient implements Client {
    serviceRequester: ServiceRequester;

    constructor(params: ClientParams = {}) {
      this.serviceRequester = params.serviceRequester ?? new ServiceRequester({ service, ...params });
    }
  }
  return withOperations<typeof ServiceClient, T, C>(ServiceClient, rows);
}

/** `client` for a service that also reports changes on a topic. */
export function topicClient<const T extends Rows, C = {}>(
  service: string,
  topic: string,
  rows: T,
): ClassOf<TopicClient & Operations<T, C>> {
  class TopicServiceClient extends client(service, {}) implements TopicClient {
    topicFocusedNotify: TopicFocusedNotify;

    constructor(params: ClientParams = {}) {
      super(params);
      this.topicFocusedNotify = new TopicFocusedNotify({
        notify: params.notify ?? Config.notifications,
        topic,
      });
    }

    notifications(): TopicFocusedNotify {
      return this.topicFocusedNotify;
    }
  }
  return withOperations<typeof TopicServiceClient, T, C>(TopicServiceClient, rows);
}

/** Adds operations to a client's class, for those that only one of the SDK's builds has. */
export function withOperations<Base extends ClassOf<Client>, T extends Rows, C = {}>(
  base: Base,
  rows: T,
): Extended<Base, T, C> {
  const extended = class extends (base as ClassOf<Client>) {};
  for (const [name, row] of Object.entries(rows)) {
    Object.assign(extended.prototype, {
      [name](this: Client, params: Params<Row>) {
        return send(this, name, row, params).then(({ body }) => body);
      },
    });
  }
  return extended as unknown as Extended<Base, T, C>;
}

/** Calls an operation and gives the complete answer. Throws at once if a parameter is missing. */
export function send<T extends Row>(
  { serviceRequester }: Client,
  name: string,
  { method, path, required, query, form }: T,
  params: Params<T>,
): Promise<HttpResponse> {
  const values: Record<string, unknown> & { options?: CallOptions } = params;
  const inPath = Array.from(path.matchAll(/\{(\w+)\}/g), ([, field]) => field!);
  for (const field of [...inPath.filter((field) => !required.includes(field)), ...required]) {
    if (values[field] == null && field !== 'body?') {
      const message = `Required parameter ${field} was null or undefined when calling ${name}.`;
      throw new RequiredError(field, message);
    }
  }
  const takesBody = required.includes('body') || required.includes('body?');
  return serviceRequester.request({
    method,
    path: fillPath(path, values),
    query: Object.fromEntries(present(query, values)) as Query,
    headers: form && { 'content-type': 'application/x-www-form-urlencoded' },
    body: form ? formText(present(form, values)) : takesBody ? values.body || {} : null,
    options: values.options,
  });
}

/** The given parameters, even if they are null, each with its name in the request. */
const present = (names: readonly string[], values: Record<string, unknown>): [string, unknown][] =>
  names
    .map((entry) => entry.split('=') as [string, string?])
    .filter(([name]) => values[name] !== undefined)
    .map(([name, wireName = name.replace(/^\$./, (start) => start.toLowerCase())]) => [
      wireName,
      values[name],
    ]);

const formText = (fields: [string, unknown][]): string =>
  new URLSearchParams(fields.map(([name, value]) => [name, String(value)])).toString();
