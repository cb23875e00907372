import { Source, type Stream } from './stream.ts';

type MobileTransport = 'fcm' | 'apns' | 'apns-voip';

export interface TokenChangeEvent {
  /** Missing for the first token. */
  oldToken?: string;
  newToken: string;
}

/** A push as it arrived. The publication is in one of these fields, usually as JSON text. */
export interface PushMessage {
  payload?: unknown;
  data?: { payload?: unknown };
  default?: unknown;
  /** Must be called for the phone to put the app to sleep again. */
  finish?: unknown;
}

/** One of a phone's push systems, for the notifications service. */
export interface IsometricMobileNotify {
  getApplicationId(): string;
  getTransport(): MobileTransport;
  /** May never settle: a phone reports its token only when it has one. */
  getToken(): Promise<string>;
  asTokenObservable(): Stream<TokenChangeEvent>;
  asMessageObservable(): Stream<PushMessage>;
}

export interface FirebaseMessaging {
  getToken(): Promise<unknown>;
  onTokenRefresh(listener: () => void): void;
  onMessage(listener: (message: PushMessage) => void): void;
}

/** The Android shell's operations for pushes. */
export interface AndroidNotifications {
  setRegistrationTokenUpdateListener(listener: (token: string) => void): void;
  setNotificationReceivedListener(listener: (notification: { getData(): PushMessage }) => void): void;
  consumeBackgroundQueue(): void;
  /** Makes the shell call the listener with the token. */
  refreshToken(): void;
}

interface IosNotification {
  getData(): PushMessage;
  getMessage(): unknown;
  /** Has a value only for PushKit's pushes. */
  getPushType(): unknown;
}

/** The iOS shell's operations for pushes. */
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
      // If this fails, the known token stays, and the next change is reported again.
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
    // Listens first, as the shell may answer within the call.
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

    // Both wrappers of a phone get both kinds of push. Each handles only its own.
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
