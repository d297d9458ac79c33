import { Notice } from '../../../shared/lifecycle';
import type { ComputerState } from '../../../shared/records/tools';
import type { DesktopShell, ShellWindow } from '../../../shell/shell';
import type { MainWindows } from '../../windows';
import { ToolError } from '../toolError';
import { KillSwitch } from './KillSwitch';
import { createOverlay } from './overlay';

/** Shows the user what the agent does in other programs, and lets the user stop it. */
export interface ComputerUse {
  /** Emitted when the user arms the kill switch. */
  readonly onKilled: Notice;
  /** Sets whether an agent of this window uses the computer. */
  setActive(active: boolean, window: ShellWindow): void;
  resetKillSwitch(): void;
  stopKillSwitchPoll(): void;
  destroyOverlayWindow(): void;
  /** Sets the name of the program that the agent has just brought to the front. */
  setTarget(name: string, window: ShellWindow): void;
  /** Shows the user an action that was requested by the agent and refused. */
  noteRefusedAction(action: string, window: ShellWindow): void;
  /** Throws `cancelled` if the user has armed the kill switch. */
  refuseWhenArmed(): void;
  /** Runs a task that the user can stop with the kill switch, even while computer use is off. */
  underKillSwitch<Result>(task: () => Promise<Result>): Promise<Result>;
}

export interface ComputerUseNeeds {
  readonly shell: Pick<DesktopShell, 'windows' | 'displays'>;
  readonly mainWindows: MainWindows['mainWindows'];
  /** Whether an agent controls a program, also while it thinks between two calls. */
  readonly isAnyAppHeld: () => boolean;
}

export function createComputerUse({ shell, mainWindows, isAnyAppHeld }: ComputerUseNeeds): ComputerUse {
  const overlay = createOverlay(shell);
  const onKilled = new Notice();
  const activeWindows = new Set<ShellWindow>();
  let target: string | null = null;
  let lastAction: string | undefined;
  let tasks = 0;
  /** Window whose agent last used the computer. Only this window shows the target and the last action. */
  let sessionWindow: ShellWindow | null = null;

  const isActive = () => [...activeWindows].some((window) => !window.destroyed);
  const pushComputerState = () => {
    for (const window of mainWindows()) {
      const isSession = window === sessionWindow;
      const state: ComputerState = {
        active: activeWindows.has(window),
        kill_switch_armed: killSwitch.armed,
        target_app: isSession ? target : null,
        ...(isSession && lastAction !== undefined && { last_action: lastAction }),
      };
      window.page.push('COMPUTER_STATE', state);
    }
  };
  const showComputerTarget = () => {
    overlay.sendOverlayEvent({ type: 'status', target_app: target });
    pushComputerState();
  };
  const killSwitch = new KillSwitch(
    shell.displays,
    () => isActive() || tasks > 0 || isAnyAppHeld(),
    () => {
      pushComputerState();
      for (const { page } of mainWindows()) page.push('COMPUTER_KILL_SWITCH');
      onKilled.emit();
    },
  );
  const refuseWhenArmed = () => {
    if (killSwitch.armed) throw new ToolError('cancelled', 'Kill switch armed');
  };

  return {
    onKilled,

    setActive(on, window) {
      if (on) {
        activeWindows.add(window);
        sessionWindow = window;
        killSwitch.start();
        overlay.createOverlayWindow();
        showComputerTarget();
        return;
      }
      activeWindows.delete(window);
      if (window === sessionWindow) {
        target = null;
        lastAction = undefined;
      }
      if (!isActive()) {
        overlay.sendOverlayEvent({ type: 'reset' });
        overlay.destroyOverlayWindow();
      }
      pushComputerState();
    },

    resetKillSwitch() {
      killSwitch.reset();
      pushComputerState();
    },

    setTarget(name, window) {
      sessionWindow = window;
      target = name;
      showComputerTarget();
    },

    noteRefusedAction(action, window) {
      sessionWindow = window;
      lastAction = action;
      pushComputerState();
    },

    refuseWhenArmed,

    async underKillSwitch(task) {
      refuseWhenArmed();
      tasks += 1;
      killSwitch.start();
      try {
        return await task();
      } finally {
        tasks -= 1;
      }
    },

    stopKillSwitchPoll: () => killSwitch.stop(),
    destroyOverlayWindow: overlay.destroyOverlayWindow,
  };
}
