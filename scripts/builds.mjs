import { readdirSync, readFileSync } from 'node:fs';
import { join, relative, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import tailwind from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { build, createLogger } from 'vite';
import { root } from './setup.mjs';

const { version } = JSON.parse(readFileSync(resolve(root, 'package.json'), 'utf8'));
const at = (path) => resolve(root, path);

// Builds from source show the details of tools by default, which is useful for developers. Packaged builds
// hide them.
process.env.VITE_SHOW_TOOL_DETAILS ??= 'true';

/** Hides the bundler's timing warnings, which appear on busy machines. */
const customLogger = createLogger('warn');
const { warn } = customLogger;
customLogger.warn = (message, options) => {
  if (!message.includes('PLUGIN_TIMINGS')) warn(message, options);
};

const common = { configFile: false, logLevel: 'warn', customLogger, clearScreen: false };

/** Copies files that the PDF library loads at runtime: character maps, fonts and decoders. */
const pdfFiles = {
  name: 'pdf-files',
  generateBundle() {
    for (const folder of ['cmaps', 'iccs', 'standard_fonts', 'wasm']) {
      const from = at(`node_modules/pdfjs-dist/${folder}`);
      for (const name of readdirSync(from)) {
        const source = readFileSync(resolve(from, name));
        this.emitFile({ type: 'asset', fileName: `pdfjs/${folder}/${name}`, source });
      }
    }
  },
};

/** Returns new plugins for the pages. Plugins that two builds share at the same time disturb both. */
export const pagePlugins = () => [react(), tailwind(), pdfFiles];

/** Build configuration of the pages. */
const pages = {
  ...common,
  root: at('src/renderer'),
  base: '/',
  plugins: pagePlugins(),
  build: {
    outDir: at('dist/pages'),
    emptyOutDir: true,
    target: 'chrome130',
    reportCompressedSize: false,
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 2000,
    rolldownOptions: { input: [at('src/renderer/index.html'), at('src/renderer/overlay.html')] },
  },
};

/**
 * Returns the configuration of a plain script that a page runs immediately, before its first module and
 * before the first paint.
 */
const script = (name, entry) => ({
  ...common,
  build: {
    outDir: at(`dist/scripts/${name}`),
    emptyOutDir: true,
    copyPublicDir: false,
    target: 'chrome130',
    lib: { entry: at(entry), formats: ['iife'], name: 'page', fileName: () => `${name}.js` },
  },
});

/**
 * Returns the configuration of a Node program and its worker threads. Packages aren't included in the bundle.
 */
export const program = (name, entry, threads = {}) => ({
  ...common,
  define: {
    __APP_VERSION__: JSON.stringify(version),
    // Only packaged builds contain settings.
    __BUILT_IN_SETTINGS__: '{}',
    __ARCHICAD_ADDON_RELEASE__: JSON.stringify({
      address: process.env.DOLVA_ADDON_RELEASE ?? '',
      digests: process.env.DOLVA_ADDON_DIGESTS ?? '',
    }),
  },
  build: {
    ssr: true,
    outDir: at(`dist/${name}`),
    emptyOutDir: true,
    copyPublicDir: false,
    target: 'node20',
    minify: false,
    sourcemap: true,
    rolldownOptions: {
      input: { index: at(entry), ...threads },
      // All files must be in the same folder, because the code refers to them by relative URLs.
      output: { entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js' },
    },
  },
});

export const builds = {
  pages,
  bridge: script('bridge', 'src/bridge/index.ts'),
  overlayBridge: script('overlayBridge', 'src/bridge/overlay.ts'),
  guest: script('guest', 'src/guest/index.ts'),
  clipboard: script('clipboard', 'src/guest/clipboard.ts'),
  theme: script('theme', 'src/renderer/app/theme/themeScript.ts'),
  main: program('main', 'src/main/index.ts', {
    searchThread: at('src/main/agent/tools/files/search/searchThread.ts'),
    indexWorker: at('src/main/modelIndex/store/indexWorker.ts'),
    rhinoWorker: at('src/main/rhino/reader/rhinoWorker.ts'),
  }),
  service: program('service', 'src/service/index.ts'),
};

/** Returns where a build writes its files if they go into another folder than `dist`. */
export const outDirIn = (folder, { build: { outDir } }) => join(folder, relative(at('dist'), outDir));

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  await Promise.all(Object.values(builds).map((config) => build(config)));
}
