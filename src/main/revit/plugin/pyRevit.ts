import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { RevitPluginStatus } from '../../../shared/records/cad';
import type { RevitFacts } from '../facts';
import { listRevitInstalls } from '../opening/installs';

const LOOK_MS = 10_000;
const RUN_MS = 120_000;
export const SHORT_RUN_MS = 60_000;
const INSTALL_MS = 600_000;
const MAX_OUTPUT = 4 * 1024 * 1024;
/** The oldest Revit that Dolva's extension supports. pyRevit decides which newer ones it loads into. */
const OLDEST_REVIT = 2021;

export interface PyRevitFound {
  /** Path of the command line tool, or null if pyRevit isn't installed. */
  readonly cli: string | null;
  readonly version: string | null;
  /** Path of the settings that pyRevit reads, or would read once installed. */
  readonly configPath: string;
}

export interface PyRevitRun {
  readonly ok: boolean;
  readonly output: string;
}

/** Runs pyRevit, which loads Dolva's extension into Revit and serves it to this app. */
export interface PyRevit {
  /** Paths of the settings of all possible installations. */
  readonly configPaths: readonly string[];
  findPyRevit(): Promise<PyRevitFound>;
  /** Returns the installed Revits, oldest first, and whether each loads pyRevit. */
  listRevitAttachments(): Promise<RevitPluginStatus['revits']>;
  /** Returns null, or the reason why pyRevit couldn't be installed. */
  installPyRevit(): Promise<string | null>;
  runPyRevit(cli: string, args: readonly string[], timeoutMs?: number): Promise<PyRevitRun>;
  /**
   * Adds pyRevit to the search path of this process. An installation changes it only for programs that start
   * later.
   */
  addPyRevitToPath(): void;
}

/** Returns the last three lines of a program's output. */
export function tailLines(text: string): string {
  const lines = text.split('\n').flatMap((line) => line.trim() || []);
  return lines.slice(-3).join(' · ') || 'no output';
}

export function createPyRevit({
  platform,
  home,
  env,
  runProcess,
}: Pick<RevitFacts, 'platform' | 'home' | 'env' | 'runProcess'>): PyRevit {
  const userData = env.APPDATA || join(home, 'AppData', 'Roaming');
  const sharedData = env.ProgramData || 'C:\\ProgramData';
  const configIn = (data: string) => join(data, 'pyRevit', 'pyRevit_config.ini');
  const forUser = { bin: join(userData, 'pyRevit-Master', 'bin'), config: configIn(userData) };
  const forAll = {
    bin: join(env.ProgramFiles || 'C:\\Program Files', 'pyRevit-Master', 'bin'),
    config: configIn(sharedData),
  };
  const locations = [forAll, forUser];

  const findCli = async (): Promise<string | null> => {
    const { exit_code, stdout } = await runProcess({ file: 'where', args: ['pyrevit'], timeoutMs: LOOK_MS });
    const found = exit_code === 0 ? stdout.split('\n').find((line) => line.trim() !== '') : undefined;
    if (found && existsSync(found.trim())) return found.trim();
    const programs = locations.map(({ bin }) => join(bin, 'pyrevit.exe'));
    return programs.find((program) => existsSync(program)) ?? null;
  };

  const configPathFor = (cli: string | null): string => {
    const folder = cli && dirname(cli).toLowerCase();
    const own = locations.find(({ bin }) => bin.toLowerCase() === folder);
    const candidates = own ? [own, ...locations] : locations;
    const used = candidates.find(({ config }) => existsSync(config));
    return (used ?? own ?? forUser).config;
  };

  const addinFor = async (year: number) => {
    for (const data of [userData, sharedData]) {
      const path = join(data, 'Autodesk', 'Revit', 'Addins', String(year), 'pyRevit.addin');
      if (!existsSync(path)) continue;
      const manifest = await readFile(path, 'utf8').catch(() => '');
      return { attached: true, engine: /engines[\\/]([^\\/<"]+)/i.exec(manifest)?.[1] ?? null };
    }
    return { attached: false, engine: null };
  };

  return {
    configPaths: locations.map(({ config }) => config),
    async findPyRevit() {
      const cli = platform === 'win32' ? await findCli() : null;
      const versionRun =
        cli && (await runProcess({ file: cli, args: ['--version'], timeoutMs: SHORT_RUN_MS }));
      const version = versionRun
        ? /\d+(?:\.\d+){2,3}/.exec(versionRun.stdout + versionRun.stderr)?.[0]
        : null;
      return { cli, version: version ?? null, configPath: configPathFor(cli) };
    },
    async listRevitAttachments() {
      const installs = platform === 'win32' ? await listRevitInstalls({ env }) : [];
      const known = installs.filter(({ year }) => year >= OLDEST_REVIT).reverse();
      return Promise.all(known.map(async (install) => ({ ...install, ...(await addinFor(install.year)) })));
    },
    async installPyRevit() {
      const result = await runProcess({
        file: 'winget',
        args: [
          'install',
          '--id',
          'pyRevit.pyRevit',
          '--exact',
          '--silent',
          '--accept-package-agreements',
          '--accept-source-agreements',
          '--disable-interactivity',
        ],
        timeoutMs: INSTALL_MS,
        maxBuffer: MAX_OUTPUT,
      });
      if (result.timed_out) return 'winget did not finish installing pyRevit within 10 minutes.';
      const output = outputOf(result);
      if (result.exit_code === 0 || /already installed/i.test(output)) return null;
      return `winget could not install pyRevit (exit ${result.exit_code}): ${tailLines(output)}`;
    },
    async runPyRevit(cli, args, timeoutMs = RUN_MS) {
      const result = await runProcess({ file: cli, args, timeoutMs, maxBuffer: MAX_OUTPUT });
      return { ok: result.exit_code === 0 && !result.timed_out, output: outputOf(result) };
    },
    addPyRevitToPath() {
      const path = env.PATH ?? '';
      const present = path.toLowerCase().split(';');
      const bins = locations.flatMap(({ bin }) =>
        existsSync(bin) && !present.includes(bin.toLowerCase()) ? bin : [],
      );
      if (bins.length > 0) env.PATH = [...bins, path].join(';');
    },
  };
}

const outputOf = ({ stdout, stderr }: { readonly stdout: string; readonly stderr: string }) =>
  `${stdout}\n${stderr}`.trim();
