import { del, get, post, put } from '../runtime/table.ts';

/** The presence service's operations. */
export const common = {
  createLocation: post('/presentities/{principalId}/locations', ['body']),
  getLocations: get('/presentities/{principalId}/locations', [], ['$Skip', '$SkipToken', '$Top', '$Filter']),
  createPresentity: post('/presentities', ['body']),
  deletePresentity: del('/presentities/{principalId}'),
  getPresentities: get('/presentities', [], ['$Skip', '$SkipToken', '$Top', '$Filter', 'items']),
  getPresentity: get('/presentities/{principalId}'),
  updatePresentity: put('/presentities/{principalId}', ['body']),
  createSource: post('/presentities/{principalId}/categories/{categoryId}', ['body']),
  deleteSource: del('/presentities/{principalId}/categories/{categoryId}/{sourceId}'),
  getSource: get('/presentities/{principalId}/categories/{categoryId}/{sourceId}'),
  getSources: get('/presentities/{principalId}/categories/{categoryId}', [], ['$Skip', '$SkipToken', '$Top', '$Filter']),
  updateSource: put('/presentities/{principalId}/categories/{categoryId}/{sourceId}', ['body']),
  getSpec: get('/_spec'),
  getStatus: get('/_status'),
} as const;
