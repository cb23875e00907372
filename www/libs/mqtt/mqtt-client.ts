import { connect, type ErrorWithReasonCode, type MqttClient as Connection } from 'mqtt';
import type {
  InvocationContext,
  MqttAnswers,
  MqttClient as Client,
  MqttConnectOptions,
  MqttFailure,
  MqttMessage,
} from '../ferrun-sdk.bundle/runtime/mqtt-socket.ts';

/**
 * The timer of the MQTT library's pings. Browsers run the timers of a hidden tab once a minute. The library waits
 * for two short ticks before a ping, which would then take longer than the 90 s after which a server gives up.
 * Here it gets one longer tick that counts twice.
 */
const pingTimer = {
  set(tick: () => void, milliseconds = 0): number {
    const both = () => {
      tick();
      tick();
    };
    return Number(setInterval(both, milliseconds * 1.5));
  },
  clear: (timer?: number) => clearInterval(timer),
};

/** One MQTT connection over a web socket. Once lost or refused it stays closed, as the next one needs a new address. */
export class MqttClient implements Client {
  clientId: string;
  context?: InvocationContext;
  onConnectionLost?: (failure: MqttFailure) => void;
  onMessageArrived?: (message: MqttMessage) => void;
  trace?: (line: { message: string }) => void;

  #url: string;
  #connection?: Connection;

  constructor(url: string, clientId: string) {
    this.#url = url;
    this.clientId = clientId;
  }

  connect({
    useSSL,
    timeout,
    keepAliveInterval,
    mqttVersion,
    onSuccess,
    onFailure,
  }: MqttConnectOptions): void {
    if (useSSL && !this.#url.startsWith('wss:'))
      throw new Error('The address is none for a secure connection.');
    const connection = connect(this.#url, {
      clientId: this.clientId,
      connectTimeout: timeout * 1000,
      keepalive: keepAliveInterval,
      protocolVersion: mqttVersion as 4,
      reconnectPeriod: 0,
      resubscribe: false,
      timerVariant: pingTimer,
    });
    this.#connection = connection;
    let end = onFailure;
    let reason: MqttFailure = { errorMessage: 'The connection was closed.' };
    connection.on('connect', (answer) => {
      end = (failure) => this.onConnectionLost?.(failure);
      onSuccess(answer);
    });
    connection.on('error', (error) => (reason = failureOf(error)));
    connection.once('close', () => end(reason));
    connection.on('message', (_, payload) => this.onMessageArrived?.({ payloadString: payload.toString() }));
    connection.on('packetsend', ({ cmd }) => this.trace?.({ message: `sent ${cmd}` }));
    connection.on('packetreceive', ({ cmd }) => this.trace?.({ message: `received ${cmd}` }));
  }

  subscribe(topic: string, answers: MqttAnswers): void {
    this.#connection?.subscribe(topic, answerTo(answers));
  }

  unsubscribe(topic: string, answers: MqttAnswers): void {
    this.#connection?.unsubscribe(topic, answerTo(answers));
  }

  disconnect(): void {
    // Forced: otherwise it would wait for answers that may never come.
    this.#connection?.end(true);
  }
}

const answerTo =
  ({ onSuccess, onFailure }: MqttAnswers) =>
  (error?: Error | null, answer?: unknown) =>
    error ? onFailure(failureOf(error)) : onSuccess(answer);

const failureOf = (error: Error): MqttFailure => ({
  errorCode: Number((error as ErrorWithReasonCode).code) || undefined,
  errorMessage: error.message,
});
