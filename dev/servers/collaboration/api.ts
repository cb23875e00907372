import {
  categoriesOf,
  enter,
  memberOf,
  publish,
  record,
  removeMember,
  type Collaboration,
} from '../company/channels.ts';
import type { Company } from '../company/company.ts';
import type { Person } from '../company/people.ts';
import { parse, Refusal, type Incoming } from '../front/messages.ts';
import { meetOf, meetRecord, meetsOf } from './meets.ts';
import { uploadedPicture } from './pictures.ts';
import { binderRecord, nameIn, userRecord } from './records.ts';

interface ApiContext {
  company: Company;
  service: Collaboration;
  person: Person;
  incoming: Incoming;
  params: Record<string, string>;
}

/** Handles a request and gives the `data` of the answer. */
type Api = (context: ApiContext) => object | void | Promise<void>;

/** The routes for holders of a token. The user's own come first, as `/svc/:id` would take them for channels. */
export const apiRoutes: Record<string, Api> = {
  'GET /svc/me': ({ person, incoming }) => userRecord(person, incoming.origin),
  'GET /svc/me/binders': ({ service, person, incoming }) => ({
    binders: [...service.listed.values()].flatMap((channel) => {
      const member = memberOf(channel, person);
      return member
        ? {
            category: member.category ? String(member.category) : null,
            binder: binderRecord(channel, member, incoming.origin),
          }
        : [];
    }),
  }),
  'POST /svc/me/picture': async ({ service, person, incoming }) => {
    service.pictures.set(person, await uploadedPicture(incoming));
  },

  'GET /svc/me/meets': ({ company, person }) => ({ meets: meetsOf(company, person).map(meetRecord) }),
  'GET /svc/meets/:id': ({ company, person, params }) => meetRecord(meetOf(company, person, params.id)),

  'GET /svc/me/categories': ({ service, person }) => ({
    categories: categoriesOf(service, person).map(({ id, name }) => ({ id: String(id), name })),
  }),
  'POST /svc/me/categories': ({ service, person, incoming }) => {
    const category = { id: ++service.lastId, name: nameIn(incoming) };
    categoriesOf(service, person).push(category);
    return category;
  },
  'POST /svc/me/categories/rename': (context) => {
    categoryOf(context, parse(context.incoming.body).id).name = nameIn(context.incoming);
  },
  'DELETE /svc/me/categories/:id': (context) => {
    const categories = categoriesOf(context.service, context.person);
    categories.splice(categories.indexOf(categoryOf(context, context.params.id)), 1);
  },
  'POST /svc/me/categories/:id': (context) => {
    const { service, person, params, incoming } = context;
    const category = params.id === '0' ? 0 : categoryOf(context, params.id).id;
    const { binders } = parse<{ binders: { binder: { id: string } }[] }>(incoming.body);
    for (const { channel, member } of binders.map(({ binder }) =>
      enter(service, binder.id, person, 'invited'),
    )) {
      member.category = category;
      publish(service, channel);
    }
  },

  'GET /svc/:id': ({ service, person, params, incoming }) => {
    const { channel, member } = enter(service, params.id, person, 'member');
    return binderRecord(channel, member, incoming.origin);
  },
  'POST /svc/:id': ({ service, person, params, incoming }) => {
    const { channel } = enter(service, params.id, person, 'owner');
    channel.name = nameIn(incoming);
    record(service, channel, person, { verb: 'update', object: { objectType: 'binder' } });
  },
  'POST /svc/:id/coverupload': async ({ service, person, params, incoming }) => {
    const { channel } = enter(service, params.id, person, 'owner');
    channel.cover = await uploadedPicture(incoming);
    channel.covers++;
    record(service, channel, person, {
      verb: 'update',
      object: { objectType: 'page', displayName: 'the cover' },
    });
  },
  'POST /svc/:id/acceptinvite': ({ service, person, params }) => {
    const { channel, member } = enter(service, params.id, person, 'invited');
    if (member.status === 'BOARD_MEMBER') return;
    member.status = 'BOARD_MEMBER';
    record(service, channel, person, { verb: 'add', object: { objectType: 'person' } });
  },
  'POST /svc/:id/removeme': ({ service, person, params }) => {
    const { channel, member } = enter(service, params.id, person, 'invited');
    if (member.isOwner) throw new Refusal(403, 'The owner can only delete the channel');
    removeMember(channel, person);
    record(service, channel, person, { verb: 'add', object: { objectType: 'person' } });
  },
  'POST /svc/:id/markasread': ({ service, person, params }) => {
    const { channel, member } = enter(service, params.id, person, 'member');
    member.unread = 0;
    publish(service, channel);
  },
};

function categoryOf({ service, person }: ApiContext, id: unknown): { id: number; name: string } {
  const category = categoriesOf(service, person).find((each) => each.id === Number(id));
  if (!category) throw new Refusal(404, 'There is no such category');
  return category;
}
