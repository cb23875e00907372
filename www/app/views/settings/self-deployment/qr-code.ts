import { html, type TemplateResult } from 'lit/html.js';
import encodeQR from 'qr';

/** The margin that scanners need, in modules. */
const QUIET_ZONE = 4;

/** The text as a QR code, sharp at any size. */
export function qrCode(text: string, label: string): TemplateResult {
  const rows = encodeQR(text, 'raw', { ecc: 'medium', border: QUIET_ZONE });
  const squares = rows.flatMap((row, y) => row.map((isDark, x) => (isDark ? `M${x} ${y}h1v1h-1z` : '')));
  return html`<svg class="qr-code" role="img" aria-label=${label} viewBox="0 0 ${rows.length} ${rows.length}">
    <path d=${squares.join('')} />
  </svg>`;
}
