import type { ConnectivityEvent } from './mqtt-socket.ts';

/** An event in the notification channel. The app and the chat library depend on some of them. */
export interface DiagnosticsEvent {
  category: 'Notify' | 'MqttSocket' | 'MobileNotify';
  type: 'Message' | 'Connectivity' | 'Websocket' | 'TokenChange' | 'Resubscribe';
  isError: boolean;
  /** The value of the watched stream, or the failure. */
  data: unknown;
}

/** The change of the MQTT connection that the event reports; undefined if it is about something else. */
export function connectivityIn({
  type,
  isError,
  data,
}: DiagnosticsEvent): ConnectivityEvent['type'] | undefined {
  return type === 'Connectivity' && !isError ? (data as ConnectivityEvent).type : undefined;
}
