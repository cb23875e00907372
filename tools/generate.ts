import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { iconFile, icons, type IconName } from '../www/styles/icons.ts';
import { sizes } from '../www/styles/sizes.ts';
import { chatDrawings } from './chat-assets.ts';

/** Writes the files that types and builds need and that follow from others. */
export async function generate(): Promise<void> {
  await Promise.all([generateTemplates(), generateSizes(), generateIcons(), generateStateLists()]);
  await writeChanged('www/libs/ferrun-chat/ui-kit/drawings.g.ts', await chatDrawings());
}

/** Types each template's `data-vn` names, so that a misspelt one fails the type-check. */
async function generateTemplates(): Promise<void> {
  const folder = 'www/templates';
  await mkdir(folder, { recursive: true });
  const files = (await readdir(folder)).filter((file) => file.endsWith('.html')).sort();
  const texts: string[] = [];
  const getters: string[] = [];
  for (const file of files) {
    const name = file
      .slice(0, -'.html'.length)
      .replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase());
    const markup = (await readFile(`${folder}/${file}`, 'utf8')).trim().replace(/>\s+</g, '><');
    const parts = [...markup.matchAll(/<([a-z][\w-]*)[^>]*?\sdata-vn="(\w+)"/g)].map(
      ([, tag, part]) => `${part}: ${elementType(tag!)}`,
    );
    texts.push(`  ${name}HTML: ${JSON.stringify(markup)},`);
    getters.push(`  get ${name}() {\n    return build.${name}HTML as Markup<{ ${parts.join('; ')} }>;\n  },`);
  }
  await writeChanged(
    `${folder}/markup.g.ts`,
    `/** The screens' frames as texts, under their names on the build record. */\nexport const markup = {\n${texts.join('\n')}\n};\n`,
  );
  await writeChanged(
    `${folder}/templates.g.ts`,
    `import { build } from '../app/core/build.ts';\nimport type { Markup } from '../app/core/markup.ts';\n\n` +
      `/** The frames that the build record brings, each with the type of its named parts. */\nexport const templates = {\n${getters.join('\n')}\n};\n`,
  );
}

function elementType(tag: string): string {
  return tag.includes('-') ? 'HTMLElement' : `HTMLElementTagNameMap['${tag}']`;
}

/** Gives the stylesheet the pixel sizes that screens also calculate with: `headerH` is `--header-h`. */
async function generateSizes(): Promise<void> {
  const lines = Object.entries(sizes).map(
    ([name, size]) => `  --${name.replace(/(?!^)[A-Z]/g, '-$&').toLowerCase()}: ${size}px;`,
  );
  await writeChanged('www/styles/sizes.g.css', `:root {\n${lines.join('\n')}\n}\n`);
}

/**
 * Makes a class of each icon. The drawings stand in the stylesheet itself: no icon comes late, and pages that a
 * shell loads from files may not take masks from other files.
 */
async function generateIcons(): Promise<void> {
  const rules = (Object.keys(icons) as IconName[]).map(async (name) => {
    const drawing = await readFile(`node_modules/@fluentui/svg-icons/icons/${iconFile(name)}`, 'utf8');
    const url = drawing.replaceAll('"', "'").replace(/[<>#%]/g, encodeURIComponent);
    return `.icon-${name} {\n  --icon: url("data:image/svg+xml,${url}");\n}\n`;
  });
  await writeChanged('www/styles/icons.g.css', (await Promise.all(rules)).join(''));
}

/** The states and provinces that the form for the emergency address offers. */
async function generateStateLists(): Promise<void> {
  type Country = { countryShortCode: string; regions: { name: string; shortCode: string }[] };
  const countries: Country[] = JSON.parse(
    await readFile('node_modules/country-region-data/data.json', 'utf8'),
  );
  const lists = countries
    .filter(({ countryShortCode }) => ['US', 'CA'].includes(countryShortCode))
    .map(({ countryShortCode, regions }) => [
      countryShortCode,
      regions.map(({ name, shortCode }) => ({ name, abbreviation: shortCode })),
    ]);
  await writeChanged(
    'www/libs/raybaum-location/model/state-lists.g.ts',
    `export const stateLists = ${JSON.stringify(Object.fromEntries(lists))};\n`,
  );
}

/** Leaves an equal file alone, so that watchers and incremental checks rest. */
async function writeChanged(file: string, text: string): Promise<void> {
  const old = await readFile(file, 'utf8').catch(() => '');
  if (old !== text) await writeFile(file, text);
}
