import { del, get, patch, post, put } from '../runtime/table.ts';

/** The notifications service's operations. */
export const common = {
  getNotifications: get('/notifications', [], ['$Skip', '$SkipToken', '$Top', '$Filter', '$Orderby']),
  createConnection: post('/connections', ['body']),
  publish: post('/publications', ['body']),
  getSpec: get('/_spec'),
  getStatus: get('/_status'),
  createSubscription: post('/subscriptions', ['body']),
  deleteSubscription: del('/subscriptions/{subscriptionId}'),
  getSubscription: get('/subscriptions/{subscriptionId}'),
  getSubscriptions: get('/subscriptions', [], ['$Skip', '$SkipToken', '$Top', '$Filter']),
  updateSubscription: put('/subscriptions/{subscriptionId}', ['body']),
} as const;

/** Those that only the chat library's build has. */
export const embeddedOnly = {
  patchPublications: patch('/publications', ['body']),
} as const;
