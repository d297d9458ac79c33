// Packages the app as a single executable for this system, which includes Node.
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join, relative, sep } from 'node:path';
import { brotliCompressSync, constants } from 'node:zlib';
import { root, setUp } from './setup.mjs';

await setUp({ needsBrowser: false, needsBuild: false });
// Packaged builds hide the details of tools by default.
process.env.VITE_SHOW_TOOL_DETAILS ??= 'false';
// Imported here, because `setUp` may have just installed their dependencies.
const { buildPacked } = await import('./packed/build.mjs');
const { installPackages, installSupplies, manifestOf, WORK } = await import('./packed/install.mjs');
const { licencesOf } = await import('./packed/licences.mjs');
const { makeProgram, releaseFileOf } = await import('./packed/program.mjs');
const { signRelease, takeReleaseKey } = await import('./packed/release.mjs');

const work = join(root, WORK);
/** Matches files that the app doesn't need: sources, descriptions, and a variant of rhino3dm for 64-bit memory. */
const UNUSED = /\/(?:src|wasm64)\/|\.(?:h|map|md|pdb|ts)$/;

/** Folder of the plug-in for Rhino, which is built outside this repository. `npm start` uses the same folder. */
const rhinoPlugin = join(root, '../add-ons/rhino/dist/dolva-rhino');
const rhinoPluginVersion = existsSync(rhinoPlugin)
  ? readdirSync(rhinoPlugin).find((name) => /^\d+\.\d+\.\d+/.test(name))
  : undefined;

/** Returns the files in a folder with their content and their path inside the app. */
function filesIn(folder, place) {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .map((path) => [`${place}/${relative(folder, path).split(sep).join('/')}`, readFileSync(path)]);
}

const releaseKey = takeReleaseKey();
const supplies = await installSupplies();
const packages = await installPackages();
console.log('Building …');
const bundled = await buildPacked(join(work, 'dist'));

console.log('Packing …');
const licences = licencesOf([supplies.node, ...bundled, ...packages.values()], supplies.licences);
const files = [
  ...filesIn(join(work, 'dist'), 'dist'),
  ...[...packages].flatMap(([name, folder]) =>
    filesIn(folder, `node_modules/${name}`).filter(([path]) => !UNUSED.test(path)),
  ),
  ...(rhinoPluginVersion ? filesIn(rhinoPlugin, 'dist/pages/rhino/dolva-rhino') : []),
  ['run.cjs', readFileSync(join(root, 'scripts/packed/run.cjs'))],
  ['licences.txt', Buffer.from(licences)],
  // Responses of the agent link to this file, which shows a picture.
  ['README.md', readFileSync(join(root, 'README.md'))],
  ...filesIn(join(root, 'docs/pictures'), 'docs/pictures'),
];
const contents = Buffer.concat(files.map(([, content]) => content));
const places = files.map(([path, content]) => [path, content.length]);
const digest = createHash('sha256').update(JSON.stringify(places)).update(contents).digest('hex');
const { version } = manifestOf(root);
const assets = { list: join(work, 'list.json'), contents: join(work, 'contents') };
writeFileSync(assets.list, JSON.stringify({ id: `${version}-${digest.slice(0, 16)}`, files: places }));
writeFileSync(
  assets.contents,
  brotliCompressSync(contents, { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } }),
);

const program = await makeProgram({
  nodeProgram: supplies.nodeProgram,
  packages: supplies.packages,
  main: join(work, 'dist/begin/begin.cjs'),
  assets,
  work,
  folder: join(root, 'packed'),
  version,
});
console.log(`Packed Dolva ${version}: ${program}`);
console.log(
  rhinoPluginVersion
    ? `It includes version ${rhinoPluginVersion} of the Rhino plug-in.`
    : `It can’t install the Rhino plug-in, because ${rhinoPlugin} has none.`,
);
if (releaseKey) console.log(`Signed it: ${signRelease(releaseFileOf(program), version, releaseKey)}`);
