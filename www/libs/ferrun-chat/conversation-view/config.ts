import { setHourCycle } from '../helpers/dates.ts';
import { log } from '../services/log.ts';
import type { View } from './state.ts';

const videoFlag = '@vorlund/labs/let-there-be-video';

const olderNames = [
  ['hideActionsAddFiles', 'hideAddFiles'],
  ['hideActionsShareAudio', 'hideShareAudio'],
  ['hideActionsShareLocation', 'hideShareLocation'],
] as const;

/** Applies the keys of a configuration whose effect lasts. A later configuration that lacks a key undoes nothing. */
export function applyConfig(view: View): void {
  const { config } = view;
  if (!config) return;
  const { hub, session, directory, conversations, listSync } = view.services;
  const { userReplacements } = config;
  if (userReplacements) void session.ready$.reached().then(() => directory.replaceUsers(userReplacements));
  if (typeof config.maxInputCharacters === 'number') view.maxInputCharacters = config.maxInputCharacters;
  setHourCycle(config.hourCycle);
  log.isDebug = config.enableDebugLogs ?? log.isDebug;
  directory.useNicknames = config.useNicknames ?? directory.useNicknames;
  directory.reverseNames = config.reverseNames ?? directory.reverseNames;
  view.maxRecordingTime = config.maxRecordingTime || view.maxRecordingTime;
  for (const [older, newer] of olderNames) if (config[older] !== undefined) config[newer] ??= config[older];
  conversations.pageSize = config.getMessagePageSize || conversations.pageSize;
  view.disableTextArea = config.disableTextArea ?? view.disableTextArea;
  view.maxParticipantLoad = config.maxParticipantLoad || view.maxParticipantLoad;
  listSync.databaseConversationListMax =
    config.indexDbConversationListMax || listSync.databaseConversationListMax;
  if (config.showMessageOptionsDelete || config.showMessageOptionsEdit) void session.getEditDeletePolicy();
  hub.logMessageEvents = Boolean(config.logMessageEvents);
  if (hasVideoFlag()) config.showShareVideo = true;
  void setIndexDb(view);
}

/** Opens the offline cache, if the host wants it and the browser has one. */
export async function setIndexDb({ config, services: { cache, listSync } }: View): Promise<void> {
  if (!config?.enableIndexDb || !globalThis.indexedDB || cache.indexDbError) return;
  cache.conversationLimit = config.indexDbConversationLimit || cache.conversationLimit;
  if (config.indexDbAddNewConversations) listSync.listenForNewConversationForDatabase();
  cache.indexDbEnabled = true;
  await cache.openDb();
}

function hasVideoFlag(): boolean {
  try {
    return localStorage.getItem(videoFlag) !== null;
  } catch {
    // A page without an origin of its own has no store.
    return false;
  }
}
