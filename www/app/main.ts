import { kivo } from './core/kivo.ts';

Object.assign(globalThis, { kivo });
