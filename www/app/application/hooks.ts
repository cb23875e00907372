import { build } from '../core/build.ts';
import { send } from '../core/bus.ts';
import { kivo } from '../core/kivo.ts';
import { LOG } from '../core/log.ts';
import { ViewUtils } from '../core/view/view-utils.ts';
import type { App } from './app.ts';
import { installLifecycle, lifecycleOperations } from './lifecycle.ts';
import { installNativeMenu } from './main-view.ts';
import { contactActions } from '../items/person/contact-actions.ts';
import { addressWithoutSecrets } from '../views/deploy/login/link.ts';
import { nativeCallbacks } from './native-callbacks.ts';

/** What the application hears from the page and from the shell beside the start itself. */
export function installHooks(app: App): void {
  Object.assign(app, nativeCallbacks, contactActions, lifecycleOperations);
  if (build.browser) keepBackButton(app);
  if (build.osx) installNativeMenu(app);
  installErrorLogger();
  installLifecycle();
  installKeyboardHooks();
  kivo.responseTriggered = (x, y) => send('nativeResponseTriggered', { x, y });
  kivo.setSoftKeyboardResizeMode(kivo.KEYBOARD_RESIZES);
}

/** An entry of the app's own in the browser's history turns its back button into the app's back action. */
function keepBackButton(app: App): void {
  // The entry outlives a reload. A new one at each reload would need one more press of Back.
  if (!history.state) {
    const { href } = location;
    // This entry stays below the app's own, which is the only one from which the login removes a link's secrets.
    history.replaceState(null, '', addressWithoutSecrets(location));
    history.pushState({ page: 1 }, '', href);
  }
  const listen = () =>
    setTimeout(() => {
      window.addEventListener('popstate', ({ state }) => {
        // This is the app's own entry: Back has been handled.
        if (state !== null) return;
        if (!app.history.preventBack && history.length !== 2) return history.back();
        history.forward();
        // Called at once, as `forward` takes a while in which a call may end or another page open.
        app.onBack();
      });
    }, 0);
  if (document.readyState === 'complete') listen();
  else window.addEventListener('load', listen, { once: true });
}

function installErrorLogger(): void {
  window.addEventListener('error', ({ message, filename, lineno, colno, error }) => {
    LOG.e('App', `${message} url: ${filename} line: ${lineno}`);
    if (build.debug) {
      kivo.alert(
        `Error: ${message} Script: ${filename} Line: ${lineno} Column: ${colno} StackTrace: ${error}`,
      );
    }
  });
  window.addEventListener('unhandledrejection', ({ reason }) => {
    LOG.trace(reason);
    LOG.e('App', `unhandled rejection: ${reason}`);
  });
}

function installKeyboardHooks(): void {
  const setOpen = (open: boolean) => ViewUtils.mainDiv?.classList.toggle('keyboard-open', open);
  kivo.onKeyboardWillShow = () => {
    send('keyboardWillShow');
    setOpen(true);
  };
  kivo.onKeyboardWillHide = () => send('keyboardWillHide');
  kivo.onKeyboardDidShow = () => send('keyboardDidShow');
  kivo.onKeyboardDidHide = () => {
    send('keyboardDidHide');
    setOpen(false);
  };
}
