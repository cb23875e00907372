import { ServiceFrame } from '../service/frame.ts';
import { updateJsChannel } from './lists.ts';

/** Brings the activity of all channels as it happens, where polls are too slow. */
export const DAVAVAJSSDK = {
  createSDK(): ServiceFrame {
    const frame: ServiceFrame = new ServiceFrame(document.body, {
      page: 'davavaeventiframe',
      className: 'invisible-iframe',
      onReady: () => frame.login(),
      onMessage({ message, event }) {
        if (message === 'receive_feed') updateJsChannel(event);
      },
    });
    return frame;
  },
};
