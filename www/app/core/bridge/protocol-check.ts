/** How long another app may take to come to the front, in ms. */
const WAIT = 5000;

/** Opens addresses that belong to another app's scheme, without leaving the page. */
export const PROTOCOLCHECK = {
  /**
   * Opens the address and finds out whether an app has taken it. Browsers don't tell; but if the window loses the
   * focus, another app has come to the front. Safari gives no sign at all.
   */
  protocolCheck(url: string, onFailure?: () => void, onSuccess?: () => void): void {
    const { userAgent } = navigator;
    const isSafari = userAgent.includes('Safari') && !userAgent.includes('Chrome');
    if (!isSafari) {
      // On a Mac, the other app may open behind the browser: that the focus stays proves nothing.
      const onKept = userAgent.includes('Macintosh') ? undefined : onFailure;
      watchFocus(onKept, onSuccess);
    }
    hiddenFrame().src = url;
  },
};

function watchFocus(onKept?: () => void, onLost?: () => void): void {
  const lost = () => {
    clearTimeout(timer);
    onLost?.();
  };
  const timer = setTimeout(() => {
    window.removeEventListener('blur', lost);
    onKept?.();
  }, WAIT);
  window.addEventListener('blur', lost, { once: true });
}

/** The frame in which the address is opened. If no app takes it, the page stays as it is. */
function hiddenFrame(): HTMLIFrameElement {
  const present = document.querySelector<HTMLIFrameElement>('#hiddenIframe');
  if (present) return present;
  const frame = document.createElement('iframe');
  frame.id = 'hiddenIframe';
  frame.hidden = true;
  frame.src = 'about:blank';
  document.body.append(frame);
  return frame;
}
