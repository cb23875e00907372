import { expect, test } from 'vitest';
import { embeddedPicture } from './embedded-picture.ts';

const drawing = (content: string, before = '') =>
  `${before}<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9">${content}</svg>`;
const tick = drawing('<path d="M0 4l4 4 5-8" fill="none" stroke="#2a8"/>');
const repeated = drawing('<g id="a"><path d="M0 0h9"/></g><use href="#a"/>');

const plain = (content: string) => `data:image/svg+xml,${encodeURIComponent(content)}`;
const base64 = (content: string | Uint8Array, type = 'svg+xml') =>
  `data:image/${type};base64,${Buffer.from(content).toString('base64')}`;
const utf16 = (content: string) => Buffer.from(`\ufeff${content}`, 'utf16le');

test.each([
  ['a photo', 'data:image/jpeg;base64,/9j/4AAQ'],
  ['a photo whose type has a parameter', 'data:image/png;name=a.png;base64,iVBORw0K'],
  ['a symbol', base64(tick)],
  [
    'one in plain letters',
    `data:image/svg+xml;utf8,${tick.replace('#', '%23').replace('9 9', '9 9" width="100%')}`,
  ],
  ['one in capitals', plain(tick).replace('data:image/svg+xml', 'DATA:image/SVG+XML;charset=UTF-8')],
  [
    'an editor’s export',
    plain(
      drawing(
        `<title>Düne</title><defs><linearGradient id="a"><stop stop-color="rgb(1, 2, 3)"/></linearGradient></defs>
        <style type="text/css">.st0{fill:#FFF;}</style><g transform="translate(1 2) rotate(3)"><rect class="st0" fill="url(#a)"/></g>`,
        `<?xml version="1.0" encoding="UTF-8"?><!-- Generator: Sketch 52.6 (67491) -->
        <!DOCTYPE svg PUBLIC "-//W3C//DTD SVG 1.1//EN" "http://www.w3.org/Graphics/SVG/1.1/DTD/svg11.dtd">`,
      ),
    ),
  ],
  [
    'an icon in its frame',
    plain(
      drawing(`<g clip-path="url(#clip0_1_2)"><path d="M0 0h9"/></g>
        <defs><clipPath id="clip0_1_2"><rect width="24" height="24" fill="white"/></clipPath></defs>`),
    ),
  ],
])('%s is shown', (_what, address) => {
  expect(embeddedPicture(address)).toBe(address);
});

const hidden = [
  '<use href="#a"/>',
  '<s:use xmlns:s="http://www.w3.org/2000/svg" href="#a"/>',
  '<pattern id="p"/>',
  '<marker id="m"/>',
  '<mask id="m"/>',
  '<clipPath id="c"><rect/><rect/></clipPath>',
  '<clipPath id="c" clip-path="url(#d)"><rect/></clipPath>',
  '<clipPath id="c"><rect clip-path="url(#d)"/></clipPath>',
  '<clipPath id="c"><rect style="clip-path:url(#d)"/></clipPath>',
  '<clipPath id="c"><rect/></clipPath><style>*{all:inherit}</style>',
  '<filter id="f"/>',
  '<image href="data:image/png;base64,AA"/>',
  '<animate attributeName="x"/>',
  '<foreignObject/>',
  '<![CDATA[<!--]]><use href="#a"/><!-- -->',
  '<style>g{filter:blur(9px)}</style>',
  '<style>g{f\\69lter:none}</style>',
  '<style>@import "a"</style>',
  '<style>g{fill:url(data:image/svg+xml,a#b)}</style>',
  '<g style="&#102;ilter:none"/>',
  '<path stroke-dasharray=".001"/>',
].map((content) => [content, plain(drawing(content))]);

test.each([
  ...hidden,
  ['an entity', plain(drawing('&b;', '<!DOCTYPE svg [<!ENTITY a "ha"><!ENTITY b "&a;&a;">]>'))],
  ['a comment that ends in a name', plain(`<!DOCTYPE svg SYSTEM "<!--">${repeated}<!-- -->`)],
  ['base64', base64(repeated)],
  ['base64 in escapes', base64(repeated).replaceAll('A', '%41')],
  ['a type with a line’s end', plain(repeated).replace('svg', 's\nvg')],
  ['a type in capitals', plain(repeated).replace('svg+xml', 'SVG+XML')],
  ['a type with a space', plain(repeated).replace('xml,', 'xml ,')],
  ['two bytes a letter', base64(utf16(repeated))],
  ['two bytes a letter, as its type says', base64(utf16(repeated).subarray(2), 'svg+xml;charset=utf-16')],
  ['letters of another country', base64(drawing('', '<?xml version="1.0" encoding="iso-2022-jp"?>'))],
  ['a packed file', base64(new Uint8Array([0x1f, 0x8b, 8, 0]))],
  ['a page', 'data:text/html,<svg/>'],
])('a drawing with more than shapes is not: %s', (_what, address) => {
  expect(embeddedPicture(address!)).toBeUndefined();
});
