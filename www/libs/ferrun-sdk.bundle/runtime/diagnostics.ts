import type { ConnectivityEvent } from './mqtt-socket.ts';

/** What happens in the channel. The app and the chat library steer by some of these events. */
export interface DiagnosticsEvent {
  category: 'Notify' | 'MqttSocket' | 'MobileNotify';
  type: 'Message' | 'Connectivity' | 'Websocket' | 'TokenChange' | 'Resubscribe';
  isError: boolean;
  /** What the watched stream brought, or the failure. */
  data: unknown;
}

/** What became of the MQTT connection, when the event tells of that. */
export function connectivityIn({
  type,
  isError,
  data,
}: DiagnosticsEvent): ConnectivityEvent['type'] | undefined {
  return type === 'Connectivity' && !isError ? (data as ConnectivityEvent).type : undefined;
}
