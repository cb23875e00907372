import { kivo } from './core/kivo.ts';
import { setUp } from './setup.ts';

setUp();

// The host shell answers by calling `onStdLoad`.
window.addEventListener('load', () => kivo.onModelLoaded());
