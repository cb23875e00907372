// The service's web SDK. It shows one of the service's pages in a frame, and reports what happens there by
// callbacks.
window.Davava = (() => {
  let account;
  let frame;
  let callbacks = {};
  /** What the page gets besides the token. */
  let opening;

  addEventListener('message', ({ source, origin, data }) => {
    if (source !== frame?.contentWindow || origin !== account.base_url) return;
    if (data.type === 'ready') source.postMessage({ token: account.access_token, ...opening }, origin);
    else if (data.type === 'invalid_token') (account.invalid_token ?? callbacks.error)?.(data.event);
    else callbacks[data.type]?.(data.event);
  });

  /** Shows a page in the container, or empties it. */
  function show(page, options, wishes, properties) {
    const container = document.getElementById(options.tagid4iframe);
    container.replaceChildren();
    frame = undefined;
    callbacks = options;
    opening = wishes;
    if (!account)
      return options.error?.({ error_code: 403, error_message: 'Unknown client or organisation' });
    if (!page) return;
    frame = document.createElement('iframe');
    Object.assign(frame, { src: `${account.base_url}/svc/web/${page}`, ...properties });
    Object.assign(frame.style, { width: options.iframewidth, height: options.iframeheight });
    container.append(frame);
  }

  return {
    init(options) {
      const isKnown = options.client_id === 'CLIENT_ID' && options.org_id === 'ORG_ID';
      account = isKnown ? options : undefined;
    },

    chat(options) {
      const binder = options.binder_id;
      show(typeof binder === 'object' ? undefined : 'channel', options, { binder }, { title: 'Channel' });
    },

    joinMeet(options) {
      const { session_key: meet, video } = options;
      show(
        'meet',
        options,
        { meet, video },
        { title: 'Meet', allow: 'camera; microphone; display-capture; autoplay' },
      );
    },
  };
})();
