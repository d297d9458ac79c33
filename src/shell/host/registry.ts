import { execFile } from 'node:child_process';

/**
 * Returns the output of `reg query` for a key or one of its values. Returns an empty string if it doesn't
 * exist.
 */
export function queryRegistry(key: string, value?: string): Promise<string> {
  const args = ['query', key, ...(value === undefined ? [] : ['/v', value])];
  return new Promise((resolve) => {
    execFile('reg', args, { windowsHide: true, timeout: 5000 }, (error, stdout) =>
      resolve(error ? '' : stdout),
    );
  });
}
