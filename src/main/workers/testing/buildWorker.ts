import { basename, join, resolve } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { build } from 'vite';

/** Builds a worker's program as the app's build does, in a folder from which its packages can be found. */
export async function buildWorker(source: URL): Promise<URL> {
  const name = basename(fileURLToPath(source), '.ts');
  const outDir = resolve('.cache', 'workers', name);
  await build({
    configFile: false,
    logLevel: 'warn',
    build: { ssr: fileURLToPath(source), outDir, emptyOutDir: true, copyPublicDir: false },
  });
  return pathToFileURL(join(outDir, `${name}.js`));
}
