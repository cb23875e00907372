/** How long another app may take to come to the front. */
const WAIT = 5000;

/** Opens addresses that belong to another app's scheme, without leaving the page. */
export const PROTOCOLCHECK = {
  /**
   * Browsers don't tell whether some app took the address. What shows it is that the window loses the focus,
   * since the other app comes to the front. Safari gives no sign at all.
   */
  protocolCheck(url: string, onFailure?: () => void, onSuccess?: () => void): void {
    const { userAgent } = navigator;
    const isSafari = userAgent.includes('Safari') && !userAgent.includes('Chrome');
    if (!isSafari) {
      // On a Macintosh the other app may open behind the browser, so a kept focus means nothing there.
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

/** In a frame, an address that nobody takes leaves the page as it is. */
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
