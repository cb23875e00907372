/** Texts in log messages that hosts search for. Never change a letter of them. */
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
