import type { Owner } from '../shared/lifecycle';
import type { DesktopShell } from '../shell/shell';
import type { CoreServices } from './services';
import type { SettingsStore } from './settings';
import type { MainWindows } from './windows';

/**
 * What every part of the core process is given. Parts read the platform and the home folder from here and
 * never from `process`, so that the branches of other systems can be tested on any machine.
 */
export interface Core {
  readonly shell: DesktopShell;
  readonly settings: SettingsStore;
  readonly windows: MainWindows;
  readonly services: CoreServices;
  readonly platform: NodeJS.Platform;
  /** The folder that "~" stands for. */
  readonly home: string;
  /** Ends with the process's quit; give it whatever lives as long as the core. */
  readonly owner: Owner;
}
