import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { findMacApps } from '../../os/macApps';
import type { RunProcess } from '../../os/process';

export interface BlenderFacts {
  readonly platform: NodeJS.Platform;
  /** Environment with which the core itself was started. */
  readonly env: NodeJS.ProcessEnv;
  readonly runProcess: RunProcess;
}

const LOOKUP_MS = 10_000;

export async function findBlender(facts: BlenderFacts): Promise<string | undefined> {
  const { platform, env } = facts;
  const places = [env.DOLVA_BLENDER, '/Applications/Blender.app/Contents/MacOS/Blender'];
  if (platform === 'win32') places.push(...(await installedOnWindows(env)));
  const found = places.find((place) => place && existsSync(place));
  if (platform === 'darwin' && !found) {
    const query = "kMDItemCFBundleIdentifier == 'org.blenderfoundation.blender'";
    const [app] = await findMacApps(facts.runProcess, query);
    if (app) return join(app, 'Contents/MacOS/Blender');
  }
  return found ?? (platform === 'win32' ? undefined : await onSearchPath(facts));
}

/** Returns the paths of the installed versions, latest first. */
async function installedOnWindows(env: NodeJS.ProcessEnv): Promise<readonly string[]> {
  const places: string[] = [];
  for (const programs of [env.ProgramFiles, env['ProgramFiles(x86)']]) {
    if (!programs) continue;
    const folder = join(programs, 'Blender Foundation');
    const versions = (await readdir(folder).catch(() => [])).filter((name) => /^blender/i.test(name));
    for (const version of versions.sort().reverse()) places.push(join(folder, version, 'blender.exe'));
  }
  return places;
}

/**
 * Searches with the user's login shell, because a program started from the desktop lacks most of their search
 * path.
 */
async function onSearchPath({ platform, env, runProcess }: BlenderFacts): Promise<string | undefined> {
  const { stdout, exit_code } = await runProcess({
    file: platform === 'darwin' ? '/bin/zsh' : env.SHELL || '/bin/bash',
    args: ['-lc', 'command -v blender'],
    timeoutMs: LOOKUP_MS,
  });
  // The shell's startup files may have printed something before the path.
  const path = stdout.trim().split('\n').at(-1)?.trim();
  return exit_code === 0 && path && existsSync(path) ? path : undefined;
}
