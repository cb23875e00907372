import { build } from '../../core/build.ts';
import { settings } from '../../core/settings/tree.ts';
import { LOG_ALL_CLASS_METHODS } from '../../core/tracing/call-tracer.ts';
import { useNativeEngine, type Engine } from '../front/engine.ts';
import { getSipPhoneId } from '../front/sip-config.ts';
import { front, hasNativeStack } from '../front/state.ts';
import { onStartupFailed } from '../front/start-stop.ts';
import { getGlobalConfigMessage, getSlotConfig, getSlotConfigMessage } from './config.ts';
import { controlOf } from './control.ts';
import { pspCallback } from './front/callback.ts';
import { PSP_HANDLER, PspHandler } from './handler.ts';
import { PSP_PLUGIN } from './plugin.ts';
import { PspStack } from './stack.ts';

/** Functions that no trace shows: their arguments or results hold passwords, digits, contacts or whole calls. */
// prettier-ignore
const UNTRACED = [
  'sendToPsp', 'configureStack', 'configurePSP', 'getConfigFromRedirectServer', 'downloadDirectoryZip',
  'requestService', 'sendCallbackMessage', 'makeSlot', 'callCreated', 'callRemoved', 'callByLocalId',
  'sendLocation',
];

/** Whether the account has given a configuration that can be handed over. */
let isConfigured = false;

/** Lets the host's stack carry the calls, where there is one. */
export function startNativeEngine(): void {
  if (!hasNativeStack()) return;
  if (build.osx) {
    LOG_ALL_CLASS_METHODS('PspStack', PspStack, UNTRACED);
    LOG_ALL_CLASS_METHODS('PspHandler', PspHandler, UNTRACED);
  }
  PSP_HANDLER.init();
  useNativeEngine(nativeEngine());
}

/** What the front asks for, in the stack's terms. */
const nativeEngine = (): Engine => ({
  ...controlOf(PSP_HANDLER),

  start(register) {
    PSP_HANDLER.startPSP(pspCallback, onStartupFailed, settings.logLevel, register);
    PSP_PLUGIN.setUseDeviceRingtone(settings.useDeviceRingtone);
  },
  stop: () => PSP_HANDLER.stopPSP(),
  resume: () => PSP_HANDLER.resume(pspCallback, onStartupFailed, settings.logLevel),
  listenForPush: (changed) => PSP_PLUGIN.listenForPush?.(changed),
  factoryReset: () => PSP_HANDLER.factoryReset(),

  holdsConfiguration: () => isConfigured,
  hasValidConfiguration: () => Boolean(getSlotConfig()),
  rebuildConfiguration() {
    getSipPhoneId(front.sipPhoneId);
    isConfigured &&= Boolean(getSlotConfig());
  },
  applyConfiguration() {
    const phoneId = getSipPhoneId(front.sipPhoneId);
    isConfigured = true;
    PSP_HANDLER.configurePSP(getGlobalConfigMessage(), getSlotConfigMessage(), settings.sipClaimId, phoneId);
  },
  sendLocation: (location, organisation) => PSP_HANDLER.sendLocation(location, organisation),

  getConfigFromRedirectServer: (...request) => PSP_HANDLER.getConfigFromRedirectServer(...request),
  checkConnection: (...request) => PSP_HANDLER.checkConnection(...request),
  downloadDirectoryZip: (...request) => PSP_HANDLER.downloadDirectoryZip(...request),
});
