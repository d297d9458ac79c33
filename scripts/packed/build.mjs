import { rmSync } from 'node:fs';
import { resolve } from 'node:path';
import { build } from 'vite';
import { builds, outDirIn, program } from '../builds.mjs';
import { root } from '../setup.mjs';
import { manifestOf } from './install.mjs';

const { env } = process;

/**
 * Environment variables that are built into the program, because a double click provides none. This must not
 * include secrets, which anyone with the file could read.
 */
const SETTINGS = [
  'DOLVA_BACKEND',
  'DOLVA_SIGN_IN',
  'DOLVA_SIGN_IN_KEY',
  'DOLVA_MODEL_ADDRESS',
  'DOLVA_MODEL',
  'DOLVA_MODEL_CONTEXT',
  'DOLVA_UPDATE_FEED',
  'DOLVA_UPDATE_KEY',
];

const runtimePackages = Object.keys(manifestOf(root).dependencies);

const begin = program('begin', 'scripts/packed/begin.mjs');
begin.build.rolldownOptions.output = { format: 'cjs', entryFileNames: 'begin.cjs' };

/** Collects the folders of all packages whose code, fonts or images are bundled. */
const notePackages = (folders) => ({
  name: 'note-packages',
  generateBundle(_, bundle) {
    for (const { moduleIds, originalFileNames } of Object.values(bundle)) {
      for (const name of moduleIds ?? originalFileNames) {
        const path = resolve(this.environment.config.root, name.replaceAll('\0', ''));
        const [folder] = /^.*[\\/]node_modules[\\/](@[^\\/]+[\\/])?[^\\/]+/.exec(path) ?? [];
        if (folder) folders.add(folder);
      }
    }
  },
});

/**
 * Builds everything into a separate folder, so that the files for `npm start` aren't changed. Returns the
 * folders of the bundled packages.
 */
export async function buildPacked(folder) {
  const settings = Object.fromEntries(SETTINGS.map((name) => [name, env[name]]));
  const packages = new Set();
  const noting = notePackages(packages);
  rmSync(folder, { recursive: true, force: true });
  for (const config of [...Object.values(builds), begin]) {
    await build({
      ...config,
      plugins: [config.plugins, noting],
      // Development dependencies must be bundled, because only the runtime packages are included separately.
      ssr: { noExternal: true, external: runtimePackages },
      worker: { plugins: () => [noting] },
      define: { ...config.define, __BUILT_IN_SETTINGS__: JSON.stringify(settings) },
      build: {
        ...config.build,
        outDir: outDirIn(folder, config),
        sourcemap: false,
      },
    });
  }
  return packages;
}
