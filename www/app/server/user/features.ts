import { LOG } from '../../core/log.ts';
import { answerTo } from '../ahead.ts';
import { checkHasResultList } from '../errors.ts';
import { SERVICES } from '../services/index.ts';
import { cached } from './cached.ts';
import { loadRaybaumScript } from './location-script.ts';
import { changes, tell } from './account-changes.ts';
import { held, user, type Features } from './state.ts';
import { store } from './store.ts';

export function getFeatures(force = false): Promise<Features> {
  return cached(force, held.rights, fetchFeatures);
}

async function fetchFeatures(): Promise<Features> {
  const features = parseFeatureList(await answerTo(SERVICES.getFeaturesV2));
  held.rights = user.features = features;
  LOG.i('App', `USER.features: ${JSON.stringify(Object.keys(features))}`);
  loadRaybaumScript();
  store('Features', features);
  tell({ type: changes.FEATURES_UPDATED });
  return features;
}

/** The features that the reply names, each set to true. */
export function parseFeatureList(reply: unknown): Features {
  const names = checkHasResultList<string>(reply, 'feature');
  return Object.fromEntries(names.map((name) => [name, true]));
}
