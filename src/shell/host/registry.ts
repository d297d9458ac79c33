import { execFile } from 'node:child_process';

/** Returns what Windows prints of a key or of one of its values, or an empty text where there is none. */
export function queryRegistry(key: string, value?: string): Promise<string> {
  const args = ['query', key, ...(value === undefined ? [] : ['/v', value])];
  return new Promise((resolve) => {
    execFile('reg', args, { windowsHide: true, timeout: 5000 }, (error, stdout) =>
      resolve(error ? '' : stdout),
    );
  });
}
