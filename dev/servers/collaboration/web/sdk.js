// The service's web SDK: it shows one of the service's pages in a frame, and calls back with what happens there.
window.Davava = (() => {
  let account;
  let frame;
  let callbacks = {};

  addEventListener('message', ({ source, origin, data }) => {
    if (source !== frame?.contentWindow || origin !== account.base_url) return;
    if (data.type === 'ready')
      source.postMessage({ token: account.access_token, binder: callbacks.binder_id }, origin);
    else if (data.type === 'invalid_token') (account.invalid_token ?? callbacks.error)?.(data.event);
    else callbacks[data.type]?.(data.event);
  });

  return {
    init(options) {
      const isKnown = options.client_id === 'CLIENT_ID' && options.org_id === 'ORG_ID';
      account = isKnown ? options : undefined;
    },

    chat(options) {
      const container = document.getElementById(options.tagid4iframe);
      container.replaceChildren();
      frame = undefined;
      callbacks = options;
      if (!account)
        return options.error?.({ error_code: 403, error_message: 'Unknown client or organisation' });
      if (typeof options.binder_id === 'object') return;
      frame = document.createElement('iframe');
      Object.assign(frame, { title: 'Channel', src: `${account.base_url}/svc/web/channel` });
      Object.assign(frame.style, { width: options.iframewidth, height: options.iframeheight });
      container.append(frame);
    },
  };
})();
