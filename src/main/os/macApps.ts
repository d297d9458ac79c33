import type { RunProcess } from './process';

const SEARCH_MS = 5000;

/** Returns the paths of the Mac apps that match a Spotlight query, in any folder. */
export async function findMacApps(runProcess: RunProcess, query: string): Promise<readonly string[]> {
  const { stdout } = await runProcess({
    file: '/usr/bin/mdfind',
    args: [`kMDItemContentType == 'com.apple.application-bundle' && (${query})`],
    timeoutMs: SEARCH_MS,
  });
  return stdout.split('\n').filter((path) => path.endsWith('.app'));
}
