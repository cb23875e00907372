import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';

interface Installed {
  version?: string;
  license?: string;
  dev?: boolean;
  optional?: boolean;
}

const RULE = `\n\n${'-'.repeat(80)}\n\n`;

/**
 * Writes the libraries' licences into a file. The scripts contain the libraries without their comments, and each
 * licence must be included in every copy.
 */
export async function writeLicences(file: string): Promise<void> {
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, `${(await licences()).join(RULE)}\n`);
}

/** The name of each library that is released, with its licence's text if the library has one. */
export async function licences(): Promise<string[]> {
  const { packages } = JSON.parse(await readFile('package-lock.json', 'utf8')) as {
    packages: Record<string, Installed>;
  };
  const shipped = Object.entries(packages).filter(
    ([folder, { dev, optional }]) => folder && !dev && !optional,
  );
  return Promise.all(
    shipped.map(async ([folder, { version, license }]) => {
      const names = (await readdir(folder)).filter((name) => /^(licen[cs]e|copying|notice)\b/i.test(name));
      const texts = await Promise.all(names.map((name) => readFile(join(folder, name), 'utf8')));
      const title = `${folder.split('node_modules/').at(-1)} ${version} (${license})`;
      return [title, ...texts.map((text) => text.trim())].join('\n\n');
    }),
  );
}
