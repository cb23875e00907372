import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { iconFile, icons, type IconName } from '../www/styles/icons.ts';
import { sizes } from '../www/styles/sizes.ts';
import { chatDrawings } from './chat-assets.ts';

/** Writes the generated files that types and builds need. */
export async function generate(): Promise<void> {
  await Promise.all([generateTemplates(), generateSizes(), generateIcons(), generateStateLists()]);
  await writeChanged('www/libs/ferrun-chat/ui-kit/drawings.g.ts', await chatDrawings());
}

/** Writes the types of each template's `data-vn` names, so that the type-check finds a misspelt one. */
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

/** Writes the sizes that screens also calculate with into the stylesheet: `headerH` becomes `--header-h`. */
async function generateSizes(): Promise<void> {
  const lines = Object.entries(sizes).map(
    ([name, size]) => `  --${name.replace(/(?!^)[A-Z]/g, '-$&').toLowerCase()}: ${size}px;`,
  );
  await writeChanged('www/styles/sizes.g.css', `:root {\n${lines.join('\n')}\n}\n`);
}

/**
 * Makes a CSS class for each icon. The drawings are inside the stylesheet: so no icon appears late, and a page
 * that a shell loads from files may not use masks from other files.
 */
async function generateIcons(): Promise<void> {
  const rules = (Object.keys(icons) as IconName[]).map(async (name) => {
    const drawing = await readFile(`node_modules/@fluentui/svg-icons/icons/${iconFile(name)}`, 'utf8');
    const url = drawing.replaceAll('"', "'").replace(/[<>#%]/g, encodeURIComponent);
    return `.icon-${name} {\n  --icon: url("data:image/svg+xml,${url}");\n}\n`;
  });
  await writeChanged('www/styles/icons.g.css', (await Promise.all(rules)).join(''));
}

/** Writes the states and provinces for the form with the emergency address. */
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

/** Writes a file only if its text has changed, so that watchers and incremental checks have no work. */
async function writeChanged(file: string, text: string): Promise<void> {
  const old = await readFile(file, 'utf8').catch(() => '');
  if (old !== text) await writeFile(file, text);
}
