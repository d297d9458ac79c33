import { basename, join, resolve } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { build } from 'vite';

/** Makes the program of a worker as the app's build does, in a place where it finds the packages. */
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
