import { mkdir, writeFile } from 'node:fs/promises';
import { chromium } from 'playwright-core';
import { ensureChromium } from './chromium.ts';

// Draws the pictures for typed emoticons. After a change below, run `npx tsx tools/emoticons.ts`.

const ink = 'stroke="#4a3000" stroke-width="3" stroke-linecap="round" stroke-linejoin="round" fill="none"';
const face = (colour = '#ffd34e') => `<circle cx="32" cy="32" r="27" fill="${colour}"/>`;
const eyes =
  '<g fill="#4a3000"><ellipse cx="23" cy="26" rx="3" ry="4"/><ellipse cx="41" cy="26" rx="3" ry="4"/></g>';
const line = (path: string) => `<path d="${path}" ${ink}/>`;
const smile = line('M20 38q12 13 24 0');
const sadMouth = line('M21 45q11-11 22 0');
const laugh =
  '<path d="M18 36h28q-2 15-14 15t-14-15z" fill="#4a3000"/><path d="M21 36h22v4H21z" fill="#fff"/>';
const thumb =
  '<path d="M24 30l9-20q7 0 6 8l-2 8h12q5 0 4 6l-4 17q-1 4-6 4H24z" fill="#ffd34e" stroke="#4a3000" stroke-width="3" stroke-linejoin="round"/><path d="M11 29h10v25H11z" fill="#1275cd"/>';

const pictures: Record<string, string> = {
  angel: `<ellipse cx="32" cy="7" rx="16" ry="4" fill="none" stroke="#afd6f6" stroke-width="4"/>${face()}${eyes}${smile}`,
  angry: face('#ff8a5c') + eyes + line('M16 18l10 4M48 18l-10 4') + sadMouth,
  bigsmile: face() + eyes + laugh,
  confused: face() + eyes + line('M20 42q5-6 10 0t14-2'),
  crying: `${face()}${eyes}${sadMouth}<path d="M21 33q-6 9 0 12 6-3 0-12z" fill="#1275cd"/>`,
  devil: `<path d="M10 22L8 3l14 9zM54 22l2-19-14 9z" fill="#cd2b26"/>${face('#f0705f')}${eyes}${line('M16 19l9 4M48 19l-9 4')}${smile}`,
  embarassed: `${face()}${eyes}<g fill="#ff8f8f"><circle cx="15" cy="36" r="5"/><circle cx="49" cy="36" r="5"/></g>${line('M25 42q7 4 14 0')}`,
  eyesrolling: `${face()}<g fill="#fff"><circle cx="22" cy="26" r="7"/><circle cx="42" cy="26" r="7"/></g><g fill="#4a3000"><circle cx="24" cy="21" r="3"/><circle cx="44" cy="21" r="3"/></g>${line('M24 44h16')}`,
  sad: face() + eyes + sadMouth,
  sarcasm: face() + eyes + line('M15 16q8-6 15 0M36 20h12M24 43q10 2 18-5'),
  smile: face() + eyes + smile,
  suprised: `${face()}${eyes}<ellipse cx="32" cy="44" rx="6" ry="8" fill="#4a3000"/>`,
  thumbsdown: `<g transform="rotate(180 32 32)">${thumb}</g>`,
  thumbsup: thumb,
  tongue: `${face()}${eyes}${line('M19 38h26')}<path d="M28 39h14v7q0 7-7 7t-7-7z" fill="#ea5d6f"/>`,
  wink: `${face()}<ellipse cx="23" cy="26" rx="3" ry="4" fill="#4a3000"/>${line('M36 27q5-5 10 0')}${smile}`,
  yawn: `${face()}${line('M18 26q5 4 10 0M36 26q5 4 10 0')}<ellipse cx="32" cy="44" rx="8" ry="9" fill="#4a3000"/>`,
  cool: `${face()}<path d="M11 21h42l-2 8q-2 6-8 6t-8-8h-6q-2 8-8 8t-8-6z" fill="#1f1f1f"/>${smile}`,
};

async function draw(): Promise<void> {
  const folder = 'www/resources/images/emoticons';
  await mkdir(folder, { recursive: true });
  const browser = await chromium.launch({ executablePath: await ensureChromium() });
  const page = await browser.newPage({ viewport: { width: 64, height: 64 } });
  for (const [name, shapes] of Object.entries(pictures)) {
    await page.setContent(
      `<style>body{margin:0}</style><svg xmlns="http://www.w3.org/2000/svg" width="64" height="64">${shapes}</svg>`,
    );
    await writeFile(`${folder}/emoticon_${name}.png`, await page.screenshot({ omitBackground: true }));
  }
  await browser.close();
}

void draw();
