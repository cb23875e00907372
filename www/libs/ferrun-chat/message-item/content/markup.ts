import { guard } from 'lit/directives/guard.js';
import { richText } from './rich-text.ts';

/** For templates: HTML from outside, cleaned once for each text. */
export const markup = (text: string): unknown => guard([text], () => richText({ text, isHtml: true }, {}));
