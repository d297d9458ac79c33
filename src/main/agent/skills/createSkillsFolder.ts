import { join } from 'node:path';
import type { Owner } from '../../../shared/lifecycle';
import type { RunProcess } from '../../os/process';
import type { SettingsStore } from '../../settings';
import type { AskForRun } from '../runRequests';
import { SkillsFolder } from './SkillsFolder';
import { createScriptServer } from './scriptServer';

const MINUTE_MS = 60_000;
const IDLE_MINUTES = 30;

export interface SkillsFacts {
  readonly platform: NodeJS.Platform;
  readonly settings: Pick<SettingsStore, 'getSetting' | 'setSetting'>;
  readonly owner: Owner;
  readonly root: string;
  readonly env: NodeJS.ProcessEnv;
  readonly askForRun: AskForRun;
  readonly runProcess: RunProcess;
  readonly keepRevitExtension: () => boolean;
  readonly isBusy: () => boolean;
}

export function createSkillsFolder({
  root,
  platform,
  env,
  settings,
  owner,
  askForRun,
  runProcess,
  keepRevitExtension,
  isBusy,
}: SkillsFacts): SkillsFolder {
  const wanted = [env.DOLVA_SCRIPT_IDLE_MINUTES, settings.getSetting('scriptIdleMinutes')].map(Number);
  const idleMinutes = wanted.find((minutes) => minutes > 0) ?? IDLE_MINUTES;
  const folder = new SkillsFolder({
    root,
    server: createScriptServer(askForRun),
    idleMs: idleMinutes * MINUTE_MS,
    isBusy,
    onRootCreated: () => {
      // On other platforms, the folder is hidden by the dot in its name.
      if (platform !== 'win32') return;
      const file = join(`${env.SystemRoot}`, 'System32', 'attrib.exe');
      void runProcess({ file, args: ['+H', root], timeoutMs: MINUTE_MS });
    },
    retirement: {
      done: () => settings.getSetting('skillsRetired') === true,
      markDone: () => settings.setSetting('skillsRetired', true),
      keepRevitExtension,
    },
  });
  owner.own(() => folder.stop());
  return folder;
}
