import { html } from 'lit/html.js';
import { build } from '../../../www/app/core/build.ts';
import { app } from '../app.ts';
import { start } from '../../../www/host/start.ts';
import { allWritten } from '../../../www/host/text-files.ts';
import { answer, provide, shell, type Facility } from '../shell.ts';

/**
 * The keys of what outlives the page: the token, whether push is refused, and the push with which the app was
 * started.
 */
const [TOKEN, REFUSES, TAPPED] = ['shell.pushToken', 'shell.refusesPush', 'shell.tappedPush'];

interface CloudPush {
  content?: { body?: string; conversationId?: string };
}

const state = {
  token: '',
  isListening: false,
  isAsleep: false,
  /** The credentials with which the native part would read the cloud's pushes. */
  cloud: undefined as { token: string; tenant: string } | undefined,
  /** The cloud's pushes, which the system shows while the app sleeps. */
  shown: [] as CloudPush[],
  /** The server's frames, which wait until the app wakes up. */
  queued: [] as string[],
};
let line: EventSource | undefined;

function change(changes: Partial<typeof state>): void {
  Object.assign(state, changes);
  shell.changed();
}

function register(token = localStorage.getItem(TOKEN) ?? crypto.randomUUID()): void {
  if (localStorage.getItem(REFUSES)) return answer(() => app.kivo.app._pushRegFailed('Refused'));
  localStorage.setItem(TOKEN, token);
  line?.close();
  line = new EventSource(`/cloud/notifications/push?device=${token}`);
  line.onopen = () => change({ isListening: true });
  line.onmessage = ({ data }) => receive(data);
  line.addEventListener('frame', ({ data }) => {
    change({ queued: [...state.queued, data] });
    if (!state.isAsleep) handOverQueued();
  });
  change({ token, isListening: false });
  if (build.ios) tellApple(token);
  else answer(() => app.kivo.app._pushRegistered(token));
}

/** An iPhone has a token for ordinary pushes and one for calls, and tells each with the app that it is for. */
function tellApple(token: string): void {
  const common = { type: 'pushToken', env: 'production', teamIdApple: 'TEAM000001', useAppleVoipV2: 'true' };
  const tokens = [
    { iosType: 'APNV', token: `${token}-voip`, appId: 'com.dravix.phone.voip' },
    { iosType: 'APN', token, appId: 'com.dravix.phone' },
  ];
  for (const each of tokens) answer(() => app.PSP_PLUGIN.callback({ ...common, ...each }));
}

/** An iPhone's part for the cloud's SDK. The app finds it in its slot. */
const apple = {
  handlers: new Map<string, ((...values: unknown[]) => void)[]>(),
  registerEventHandler(name: string, handler: () => void) {
    apple.handlers.set(name, [...(apple.handlers.get(name) ?? []), handler]);
  },
  handleEvent: (name: string, values: unknown[]) =>
    apple.handlers.get(name)?.forEach((handler) => handler(...values)),
  manageBadges() {},
  setIncomingEHDUNotification() {},
  refreshNewSettings() {},
};

function receive(payload: string): void {
  if (state.isAsleep) change({ shown: [...state.shown, JSON.parse(payload)] });
  else if (build.ios) {
    const push = { getData: () => ({}), getMessage: () => payload, getPushType: () => null };
    apple.handleEvent('notificationReceivedForeground', [push]);
  } else app.ANDROID_PLUGIN.wz_onNotificationListenerCallback?.({ getData: () => ({ payload }) });
}

function handOverQueued(): void {
  const frames = { type: 'chatMessages', messages: state.queued };
  app.PSP_PLUGIN.callback(frames);
  change({ queued: [] });
}

function sleep(): void {
  change({ isAsleep: true });
  app._onKivoEnterBackground();
  app._onKivoPause();
}

function wake(): void {
  change({ isAsleep: false, shown: [] });
  app._onKivoEnterForeground();
  app._onKivoResume();
  handOverQueued();
}

function tap(payload: CloudPush): void {
  wake();
  app.kivo.app._push({ payload });
}

/** Starts the app with a push, as if the system had ended it before the user's tap. */
async function startBy(payload: CloudPush): Promise<void> {
  // Nobody has read it by then: the payload is still the text that came.
  sessionStorage.setItem(TAPPED, JSON.stringify({ payload: JSON.stringify(payload) }));
  await allWritten();
  location.reload();
}

function onModelLoaded(): void {
  // An iPhone's app is registered whether it asks or not.
  if (build.ios) register();
  const tapped = sessionStorage.getItem(TAPPED);
  sessionStorage.removeItem(TAPPED);
  if (tapped) answer(() => app.onStdLoad('push', ['en'], tapped, '', ''));
  else start.onModelLoaded();
}

function refuse(refuses: boolean): void {
  if (refuses) localStorage.setItem(REFUSES, 'true');
  else localStorage.removeItem(REFUSES);
  register();
}

const changeToken = () => register(crypto.randomUUID());

export const push: Facility = {
  name: 'Push',
  platforms: ['android', 'ios'],
  install() {
    shell.hands.push = { state, sleep, wake, tap, startBy, changeToken, refuse };
    if (build.ios) provide('IOS_PLUGIN', apple);
    provide('zamPlugin', {
      isVorlundSupportingPushOnDevice: () => true,
      setFerrunTokenAndCloud: (token: string, tenant: string) => change({ cloud: { token, tenant } }),
    });
    // The connection stays open after `unregisterPush`, so that one can see what the servers still send.
    provide('Quendar', {
      onModelLoaded,
      setPushFeature: (isOn: boolean) => isOn && register(),
      registerPush: () => register(),
    });
  },
  panel: () => html`
    <p>
      ${state.token ? `Token ${state.token.slice(0, 8)}` : 'No token'}, ${state.queued.length} frames wait
    </p>
    <button @click=${state.isAsleep ? wake : sleep}>${state.isAsleep ? 'Wake' : 'Sleep'}</button>
    <button @click=${changeToken}>New token</button>
    <label>
      <input
        type="checkbox"
        .checked=${Boolean(localStorage.getItem(REFUSES))}
        @change=${(event: Event) => refuse((event.target as HTMLInputElement).checked)}
      />
      Refuse a token
    </label>
    ${state.shown.map(
      (payload) => html`
        <p>${payload.content?.body}</p>
        <button @click=${() => tap(payload)}>Tap</button>
        <button @click=${() => startBy(payload)}>End the app, then tap</button>
      `,
    )}
  `,
};
