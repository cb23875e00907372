import { bars } from './bars.ts';
import { dialogs } from './dialogs.ts';
import { downloads } from './downloads.ts';
import { keyboard } from './keyboard.ts';
import { layers } from './layers.ts';
import { network } from './network.ts';
import { pictures } from './pictures.ts';
import { remoteViews } from './remote-views.ts';
import { sounds } from './sounds.ts';
import { textFiles } from './text-files.ts';
import { sendFiles } from './uploads.ts';
import { windowOperations } from './window.ts';

/** All that the app asks the host shell for, and the members that the shell answers to. */
export const bridge = {
  ...windowOperations,
  ...keyboard,
  ...textFiles,
  ...pictures,
  ...downloads,
  ...sounds,
  ...layers,
  ...remoteViews,
  ...dialogs,
  ...bars,
  ...network,
  sendFiles,
};
