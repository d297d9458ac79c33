import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { manifestOf } from './install.mjs';

const LINE = '='.repeat(80);
const textOf = (path) => readFileSync(path, 'utf8').trim();

/**
 * Returns the licences of all packages in these folders as one text. `standard` is a folder with the texts of
 * common licences.
 */
export function licencesOf(folders, standard) {
  const standardText = (name) => JSON.parse(textOf(join(standard, `${name}.json`))).licenseText;

  const textsOf = (folder, licence) => {
    const names = readdirSync(folder);
    const own = names.filter((name) => /^(licen[cs]e|copying|notice)/i.test(name));
    if (own.length > 0) return own.map((name) => textOf(join(folder, name)));
    // Packages without a licence file name the authors in their README.
    const about = names.filter((name) => name === 'README.md').map((name) => textOf(join(folder, name)));
    // The LGPL only contains additions to the GPL.
    const more = licence.startsWith('LGPL-3.0') ? ['GPL-3.0-or-later'] : [];
    return [...about, ...[licence, ...more].map(standardText)];
  };

  const entries = folders.map((folder) => {
    const { name, version, license = '', homepage, repository } = manifestOf(folder);
    const source = repository?.url ?? repository ?? homepage ?? '';
    return [`${name} ${version} (${license})`, source, ...textsOf(folder, license)].join('\n\n');
  });
  return `${[...new Set(entries)].sort().join(`\n\n${LINE}\n\n`)}\n`;
}
