import { editor } from './editor.ts';

// The phone's native part loads this page into a web view of its own, and controls it under this name.
Object.assign(globalThis, { mx_editor: editor });
