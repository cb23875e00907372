import { Source, type Stream } from './stream.ts';

type MobileTransport = 'fcm' | 'apns' | 'apns-voip';

export interface TokenChangeEvent {
  /** Absent for the first token. */
  oldToken?: string;
  newToken: string;
}

/** A push as it arrived. The publication lies in one of these fields, mostly as JSON text. */
export interface PushMessage {
  payload?: unknown;
  data?: { payload?: unknown };
  default?: unknown;
  /** What the phone waits for before it puts the app to sleep again. */
  finish?: unknown;
}

/** One push system of a phone, as the notifications service uses it. */
export interface IsometricMobileNotify {
  getApplicationId(): string;
  getTransport(): MobileTransport;
  /** May take for ever: a phone tells its token when it has one. */
  getToken(): Promise<string>;
  asTokenObservable(): Stream<TokenChangeEvent>;
  asMessageObservable(): Stream<PushMessage>;
}

export interface FirebaseMessaging {
  getToken(): Promise<unknown>;
  onTokenRefresh(listener: () => void): void;
  onMessage(listener: (message: PushMessage) => void): void;
}

/** The app's side of the Android shell's pushes. */
export interface AndroidNotifications {
  setRegistrationTokenUpdateListener(listener: (token: string) => void): void;
  setNotificationReceivedListener(listener: (notification: { getData(): PushMessage }) => void): void;
  consumeBackgroundQueue(): void;
  /** Has the token told to the listener. */
  refreshToken(): void;
}

interface IosNotification {
  getData(): PushMessage;
  getMessage(): unknown;
  /** Present for PushKit's. */
  getPushType(): unknown;
}

/** The app's side of the iOS shell's pushes. */
export interface IosNotifications {
  addEventListener(name: string, listener: (event: any) => unknown): void;
  consumeBackgroundQueue(): void;
  registerPushKit(): void;
  requestPermissions(): void;
}

class MobileNotify {
  #applicationId: string;
  #transport: MobileTransport;
  protected token?: string;
  protected tokens = new Source<TokenChangeEvent>();
  protected messages = new Source<PushMessage>();

  constructor(applicationId: string, transport: MobileTransport) {
    this.#applicationId = applicationId;
    this.#transport = transport;
  }

  getApplicationId = (): string => this.#applicationId;
  getTransport = (): MobileTransport => this.#transport;
  asTokenObservable = (): Stream<TokenChangeEvent> => this.tokens.stream;
  asMessageObservable = (): Stream<PushMessage> => this.messages.stream;

  protected changeToken(newToken: string): void {
    const oldToken = this.token;
    this.token = newToken;
    this.tokens.push({ oldToken, newToken });
  }
}

export class FirebaseMessagingWrapper extends MobileNotify implements IsometricMobileNotify {
  #fcm: FirebaseMessaging;

  constructor({ applicationId, fcm }: { applicationId: string; fcm: FirebaseMessaging }) {
    super(applicationId, 'fcm');
    this.#fcm = fcm;
    fcm.onTokenRefresh(() => {
      // Without an answer the known token stays; the next change is told again.
      this.#fetchToken().then(
        (token) => this.changeToken(token),
        () => {},
      );
    });
    fcm.onMessage((message) => void this.messages.push(message));
  }

  async getToken(): Promise<string> {
    return (this.token ||= await this.#fetchToken());
  }

  #fetchToken = async (): Promise<string> => String(await this.#fcm.getToken());
}

export class AndroidNotifyWrapper extends MobileNotify implements IsometricMobileNotify {
  #android: AndroidNotifications;

  constructor({ applicationId, android }: { applicationId: string; android: AndroidNotifications }) {
    super(applicationId, 'fcm');
    this.#android = android;
    android.setRegistrationTokenUpdateListener((token) => this.changeToken(token));
    android.setNotificationReceivedListener(
      (notification) => void this.messages.push(notification.getData()),
    );
    android.consumeBackgroundQueue();
  }

  async getToken(): Promise<string> {
    if (this.token) return this.token;
    // The shell may answer within the call.
    const next = this.tokens.stream.first();
    this.#android.refreshToken();
    return (await next).newToken;
  }
}

interface IosParams {
  applicationId: string;
  usePushkit: boolean;
  ios: IosNotifications;
}

export class IosNotifyWrapper extends MobileNotify implements IsometricMobileNotify {
  constructor({ applicationId, usePushkit, ios }: IosParams) {
    super(applicationId, usePushkit ? 'apns-voip' : 'apns');
    const registered = usePushkit ? 'pushKitRegistered' : 'remoteNotificationsRegistered';
    ios.addEventListener(registered, (token: string) => this.changeToken(token));
    ios.addEventListener('remoteNotificationsRegistrationFailed', (failure) => this.tokens.fail(failure));

    // Both kinds of push come to both wrappers of a phone; each takes its own.
    const receive = (notification: IosNotification) => {
      if ((notification.getPushType() != null) !== usePushkit) return undefined;
      const data = notification.getData();
      data.payload ||= notification.getMessage();
      this.messages.push(data);
      return data.finish ?? (data.payload as PushMessage | undefined)?.finish;
    };
    ios.addEventListener('notificationReceivedBackground', receive);
    ios.addEventListener('notificationReceivedForeground', receive);
    ios.consumeBackgroundQueue();
    if (usePushkit) ios.registerPushKit();
    else ios.requestPermissions();
  }

  async getToken(): Promise<string> {
    return this.token || (await this.tokens.stream.first()).newToken;
  }
}
