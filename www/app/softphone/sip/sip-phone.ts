import JsSIP from 'jssip';
import type { IncomingRequest } from 'jssip/lib/SIPMessage.js';
import type { RTCSessionEvent, UA } from 'jssip/lib/UA.js';
import { callHeaders, commonHeaders, contactOf, oneLine } from './headers.ts';
import { Microphone } from './microphone.ts';
import { SipCall, type Line } from './sip-call.ts';
import { LoggingSeverities } from './types.ts';
import type { CallOptions, LocationData, PhoneConfig, PhoneListeners, RegistrationName } from './types.ts';

/** Milliseconds for which a stop waits for the registrar's answer. */
const FAREWELL = 2000;
/** Seconds. How long a call rings is the call server's decision. */
const LONGEST_RING = 3600;
const GONE = 410;

/** A SIP phone in the page, for one registration: after `unregister` it is spent. It knows nothing of the app. */
export class SoftPhone {
  static getInstance(): SoftPhone {
    return new SoftPhone();
  }

  loggingSeverity: number = LoggingSeverities.INFO;
  private listeners: Partial<PhoneListeners> = {};
  private location: LocationData = { locationRefs: [], geolocationRouting: false };
  private running: { agent: UA; line: Line; closeSocket(): void } | undefined;
  private isStopped = false;

  getVersion(): Promise<string> {
    return Promise.resolve(`JsSIP/${JsSIP.version} WebRTC/1.0`);
  }

  setEventListenersV2(listeners: Partial<PhoneListeners>): void {
    this.listeners = listeners;
    if (this.running) this.running.line.listeners = listeners;
  }

  setLocationData(location: LocationData): void {
    this.location = location;
  }

  getCall(callId: number): SipCall | undefined {
    return this.running?.line.calls.get(callId);
  }

  /** Settles when the configuration is taken; what comes of it is told in later turns. */
  async register(config: PhoneConfig): Promise<void> {
    if (this.running || this.isStopped) throw new Error('A phone registers once');
    const socket = new JsSIP.WebSocketInterface(config.wsServers);
    const agent = new JsSIP.UA({
      sockets: [socket],
      uri: `sip:${config.userDomain}`,
      password: config.password,
      registrar_server: `sip:${config.registrar}`,
      register_expires: config.registerExpires,
      session_timers: config.sessionExpires > 0,
      user_agent: oneLine(config.userAgent),
      extra_headers: commonHeaders(config),
      contact_uri: contactOf(config),
      no_answer_timeout: LONGEST_RING,
    });
    const line = this.lineOf(config);
    this.running = { agent, line, closeSocket: () => socket.disconnect() };
    this.follow(agent, line);
    setTimeout(() => this.isStopped || agent.start());
  }

  /** Always ends in the network's "Disconnected", whatever the registrar does. */
  unregister(): void {
    if (this.isStopped) return;
    this.isStopped = true;
    this.tellRegistration('Unregistering');
    const { agent, line, closeSocket } = this.running ?? {};
    for (const call of line?.calls.values() ?? []) call.hangup();
    const finish = () => {
      clearTimeout(timer);
      agent?.removeAllListeners();
      closeSocket?.();
      this.tellRegistration('Unregistered');
      this.tellNetwork('Disconnected');
    };
    const timer = setTimeout(finish, agent?.isRegistered() ? FAREWELL : 0);
    agent?.removeAllListeners();
    agent?.on('unregistered', finish);
    agent?.stop();
  }

  /** Rejects when the call can't be placed, with `NoMicrophone` where that is why. */
  async makeCall(to: { remote: string; displayName: string }, options: CallOptions = {}): Promise<SipCall> {
    if (!this.running?.agent.isConnected() || this.isStopped) throw new Error('The phone has no connection');
    const { agent, line } = this.running;
    const address = line.addressOf(to.remote);
    const extraHeaders = callHeaders(line.config, this.location, options);
    const call = new SipCall(line);
    await call.dial(to.remote, to.displayName, (mediaStream) =>
      agent.call(address, { mediaStream, extraHeaders }),
    );
    return call;
  }

  private lineOf(config: PhoneConfig): Line {
    const line: Line = {
      config,
      listeners: this.listeners,
      microphone: new Microphone(),
      calls: new Map(),
      isMuted: false,
      addressOf(number) {
        const address = JsSIP.Utils.normalizeTarget(number, config.userDomain.split('@').at(-1));
        if (!address) throw new Error('This is no address');
        return String(address);
      },
      onEnded({ callId }) {
        line.calls.delete(callId);
        if (line.calls.size) return;
        line.microphone.release();
        line.isMuted = false;
      },
    };
    return line;
  }

  private follow(agent: UA, line: Line): void {
    agent.on('connected', () => {
      this.tellNetwork('Connected');
      this.tellRegistration('Registering');
    });
    agent.on('disconnected', () => {
      // Nobody could be told of a hold or a hang-up any more.
      for (const call of line.calls.values()) call.fail();
      this.tellNetwork('Disconnected');
    });
    agent.on('registered', () => this.tellRegistration('Registered'));
    agent.on('registrationFailed', ({ response, cause }) =>
      this.tellRegistration('Failed', response?.status_code === GONE ? 'UserGone' : cause),
    );
    agent.on('newRTCSession', ({ originator, session, request }: RTCSessionEvent) => {
      if (originator === 'remote') new SipCall(line).ring(session, request as IncomingRequest);
    });
  }

  private tellRegistration(name: RegistrationName, reason?: string): void {
    this.log(`registration: ${name}`);
    const why = reason ? { reason: { name: reason } } : {};
    this.listeners.registrationStateChanged?.({ state: { name }, ...why });
  }

  private tellNetwork(name: 'Connected' | 'Disconnected'): void {
    this.log(`network: ${name}`);
    this.listeners.networkStateChanged?.({ state: { name } });
  }

  private log(message: string): void {
    const value = LoggingSeverities.INFO;
    if (value < this.loggingSeverity) return;
    this.listeners.logMessage?.({ channel: 'vorlund-softphone', severity: { value }, message });
  }
}
