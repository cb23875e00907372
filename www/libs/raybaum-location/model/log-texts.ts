/** Hosts look for these in the messages of log records. They are an interface, letter for letter. */
export const logTexts = {
  saveStarted: 'Set location started',
  saveCompleted: 'Set location completed',
  saveFailed: 'Failed to set location',
  requestStarted: 'request location started',
  withdrawn: 'Location withdrawn',
  instanceId: 'Network helper Instance ID:',
  version: 'Network helper service version',
  update: '[NetworkHelperService.update]: Update Information:',
  socketOpen: 'Underlying WebSocket connection open',
  socketClosed: 'Underlying WebSocket connection closed',
} as const;
