import type { RTCSession } from 'jssip/lib/RTCSession.js';
import { expect, test, vi } from 'vitest';
import { endSession, forceCancel, keepStanding } from './library.ts';

type Handlers = { onAuthenticated(again: object): void };

test.each(['REFER', 'INVITE', 'BYE'])(
  'a challenged %s beside another request gets a number of its own',
  (method) => {
    const request = () => ({ method, cseq: 0, setHeader: vi.fn(), transaction: { eventHandlers: {} } });
    const send = vi.fn<(method: string, options: { eventHandlers: Handlers }) => object>(request);
    const dialog = { local_seqnum: 2, sendRequest: send };
    const session = {
      _dialog: dialog,
      sendRequest: vi.fn<(method: string) => void>(),
      terminate: () => session.sendRequest('BYE'),
    };
    keepStanding(session as unknown as RTCSession);
    if (method === 'BYE') endSession(session as unknown as RTCSession, {}, () => {});
    else session.sendRequest(method);
    // Meanwhile the other request has had its challenge, too.
    dialog.local_seqnum = 4;
    const again = request();
    send.mock.lastCall![1].eventHandlers.onAuthenticated(again);
    expect(again.cseq).toBe(4);
    expect(again.setHeader).toHaveBeenCalledWith('cseq', `4 ${method}`);
  },
);

test('whoever answered just as the caller’s socket was lost is told that the call has ended', () => {
  const sendRequest = vi.fn();
  const session = {
    _request: {},
    _earlyDialogs: { bob: { sendRequest } } as Record<string, object>,
    isEstablished: () => false,
    onTransportError: () => void delete session._earlyDialogs['bob'],
  };
  keepStanding(session as unknown as RTCSession);
  session.onTransportError();
  forceCancel(session as unknown as RTCSession);
  expect(sendRequest).toHaveBeenCalledWith('BYE');
});
