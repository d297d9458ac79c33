import type { ShellWindow } from '../../shell/shell';

/** The agent's use of other programs on the desktop. */
export interface ComputerUseServices {
  setComputerActive(active: boolean, window: ShellWindow): void;
  resetKillSwitch(window: ShellWindow): void;
  /** The programs that a run's agents held are free again. */
  releaseRunLeases(runId: string): void;
  stopKillSwitchPoll(): void;
  destroyOverlayWindow(): void;
}
