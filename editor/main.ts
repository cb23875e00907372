import { editor } from './editor.ts';

// The phone's native part loads this page into a web view of its own, and works it by this name.
Object.assign(globalThis, { mx_editor: editor });
