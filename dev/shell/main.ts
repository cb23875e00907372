import { build } from '../../www/app/core/build.ts';
import { installBrowserHost } from '../../www/host/index.ts';
import { offerToControl } from './control-link.ts';
import { facilities } from './facilities.ts';
import { showPanel } from './panel.ts';
import { shell } from './shell.ts';

// The stand-in for the native parts. It runs after the build record and before the app, which takes it for its
// shell.
installBrowserHost();
const present = facilities.filter(({ platforms }) => platforms?.some((name) => build[name]) ?? true);
for (const facility of present) facility.install();
offerToControl(present);
Object.assign(globalThis, { shell });
window.addEventListener('load', () => showPanel(present));
