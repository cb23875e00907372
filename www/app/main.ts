import { installBrowserHost } from '../host/index.ts';
import { nativePlugin } from '../host/native-plugin.ts';
import { drawOverTranslations } from './core/draw.ts';
import { kivo } from './core/kivo.ts';
import { completeOlderSafari } from './core/older-safari.ts';
import { setUp } from './setup.ts';

completeOlderSafari();
drawOverTranslations();
// A phone's or desktop's shell brings these objects; a plain browser gets its own.
if (!('Quendar' in window)) installBrowserHost();
// Only a phone's shell has a native part for the platform plugin. Without one, no line could be logged.
if (!('zamPlugin' in window)) Object.assign(window, { zamPlugin: nativePlugin });
setUp();

// The host shell answers by calling `onStdLoad`.
window.addEventListener('load', () => kivo.onModelLoaded());
