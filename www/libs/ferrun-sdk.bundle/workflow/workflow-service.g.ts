import { del, get, patch, post, put } from '../runtime/table.ts';

/** The workflow service's operations. */
export const common = {
  createActivity: post('/activities', ['body']),
  deleteActivityById: del('/activities/{activityId}'),
  getActivitiesByTag: get('/activities/tags/{tagId}'),
  getActivityById: get('/activities/{activityId}', [], ['designer', 'version']),
  getActivityStatisticsById: get('/activities/{activityId}/statistics'),
  getActivityTags: get('/activities/{activityId}/tags'),
  getWorkersByActivityId: get('/activities/{activityId}/workers', [], ['$Top', '$Skip', '$SkipToken', '$Filter', '$Search']),
  removeActivityTag: del('/activities/{activityId}/tags/{tagId}'),
  updateActivityAttributesById: patch('/activities/{activityId}', ['body']),
  updateActivityTags: post('/activities/{activityId}/tags', ['body']),
  validateActivity: post('/activities/{activityId}'),
  runWorkerByActivityId: post('/activities/{activityId}/workers', ['body']),
  runWorkerExternalByAccountAndActivityId: post('/webhooks/accounts/{accountId}/activities/{activityId}/workers', ['body']),
  getWorkerByActivityIdAndWorkerId: get('/activities/{activityId}/workers/{workerId}'),
  resumeWorkerByActivityAndWorkerId: post('/activities/{activityId}/workers/{workerId}', ['body']),
  terminateWorkerByWorkerAndActivityId: del('/activities/{activityId}/workers/{workerId}'),
  getIntegrationByIntegrationId: get('/integrations/{integrationId}'),
  createIntegrationConnection: post('/integrations/{integrationId}/connections', ['body']),
  deleteIntegrationConnection: del('/integrations/{integrationId}/connections/{connectionId}'),
  getIntegrationConnection: get('/integrations/{integrationId}/connections/{connectionId}'),
  getIntegrationConnectionsByIntegrationId: get('/integrations/{integrationId}/connections', [], ['$Top', '$Skip', '$SkipToken', '$Filter']),
  getIntegrationSSOSigninByIntegrationId: get('/integrations/{integrationId}/sso'),
  refreshIntegrationConnection: post('/integrations/{integrationId}/connections/{connectionId}', ['body']),
  updateIntegrationConnection: put('/integrations/{integrationId}/connections/{connectionId}', ['body']),
  createTags: post('/tags', ['body']),
  deleteTagById: del('/tags/{tagId}'),
  getTagById: get('/tags/{tagId}'),
  updateTagById: put('/tags/{tagId}', ['body']),
  getSpec: get('/_spec'),
  getStatus: get('/_status'),
} as const;

/** Those that only the app's build has. */
export const hostOnly = {
  getActivities: get('/activities', [], ['$Top', '$Skip', '$SkipToken', '$Filter', '$Search', '$Orderby']),
  updateActivityById: put('/activities/{activityId}', ['body?'], ['debug']),
  getIntegrations: get('/integrations', [], ['$Top', '$Skip', '$SkipToken', '$Filter']),
  getAllTags: get('/tags'),
} as const;

/** Those that only the chat library's build has. */
export const embeddedOnly = {
  getActivities: get('/activities', [], ['$Top', '$Skip', '$SkipToken', '$Filter', 'items', '$Search', '$Orderby']),
  updateActivityById: put('/activities/{activityId}', ['body'], ['debug']),
  getInsightTypes: get('/insights'),
  getInsightById: get('/insights/{insightId}', [], ['$Top', '$Filter']),
  getIntegrations: get('/integrations', [], ['$Top', '$Skip', '$SkipToken', '$Filter', '$Search']),
  getIntegrationConnections: get('/integrations/connections', [], ['$Top', '$Skip', '$SkipToken', '$Filter', '$Search']),
  getIntegrationConnectionByIdProxyResource: get('/integrations/{integrationId}/connections/{connectionId}/proxy', ['url'], ['url']),
  getAllTags: get('/tags', [], ['$Top', '$SkipToken', '$Filter']),
} as const;
