import { installBrowserHost } from '../host/index.ts';
import { kivo } from './core/kivo.ts';
import { forgetEarlierRenewal } from './core/text/sign-in.ts';
import { setUp } from './setup.ts';

// A phone's or desktop's shell brings these objects; a plain browser gets its own.
if (!('Quendar' in window)) installBrowserHost();
setUp();
forgetEarlierRenewal();

// The host shell answers by calling `onStdLoad`.
window.addEventListener('load', () => kivo.onModelLoaded());
