import type { ComputerState } from '../../../shared/records/tools';
import type { DesktopShell, ShellWindow } from '../../../shell/shell';
import { ToolError } from '../toolError';
import { KillSwitch } from './KillSwitch';
import { createOverlay } from './overlay';

/** Shows the user what the agent does in other programs, and lets the user stop it. */
export interface ComputerUse {
  setActive(active: boolean, window: ShellWindow): void;
  resetKillSwitch(window: ShellWindow): void;
  stopKillSwitchPoll(): void;
  destroyOverlayWindow(): void;
  /** Sets the name of the program that the agent has just brought to the front. */
  setTarget(name: string, window: ShellWindow): void;
  /** Shows the user an action that was requested by the agent and refused. */
  noteRefusedAction(action: string, window: ShellWindow): void;
  /** Throws `cancelled` if the user has armed the kill switch. */
  refuseWhenArmed(): void;
  /** Runs a task that the user can stop with the kill switch, even while computer use is off. */
  underKillSwitch<Result>(window: ShellWindow, task: () => Promise<Result>): Promise<Result>;
}

export function createComputerUse(shell: Pick<DesktopShell, 'windows' | 'displays'>): ComputerUse {
  const overlay = createOverlay(shell);
  let active = false;
  let target: string | null = null;
  let lastAction: string | undefined;
  let tasks = 0;
  /** Window that last used computer use. Only this window receives the state. */
  let sessionWindow: ShellWindow | null = null;

  const joinSession = (window: ShellWindow) => {
    if (!window.destroyed) sessionWindow = window;
  };
  const pushComputerState = () => {
    const state: ComputerState = {
      active,
      kill_switch_armed: killSwitch.armed,
      target_app: target,
      ...(lastAction !== undefined && { last_action: lastAction }),
    };
    sessionWindow?.page.push('COMPUTER_STATE', state);
  };
  const showComputerTarget = () => {
    overlay.sendOverlayEvent({ type: 'status', target_app: target });
    pushComputerState();
  };
  const killSwitch = new KillSwitch(shell.displays, () => {
    pushComputerState();
    sessionWindow?.page.push('COMPUTER_KILL_SWITCH');
  });
  const stopIdlePoll = () => {
    if (!active && tasks === 0) killSwitch.stop();
  };
  const refuseWhenArmed = () => {
    if (killSwitch.armed) throw new ToolError('cancelled', 'Kill switch armed');
  };

  return {
    setActive(on, window) {
      joinSession(window);
      active = on;
      if (on) {
        killSwitch.start();
        overlay.createOverlayWindow();
        showComputerTarget();
        return;
      }
      stopIdlePoll();
      overlay.sendOverlayEvent({ type: 'reset' });
      overlay.destroyOverlayWindow();
      target = null;
      lastAction = undefined;
      pushComputerState();
    },

    resetKillSwitch(window) {
      joinSession(window);
      killSwitch.reset();
      pushComputerState();
    },

    setTarget(name, window) {
      joinSession(window);
      target = name;
      showComputerTarget();
    },

    noteRefusedAction(action, window) {
      joinSession(window);
      lastAction = action;
      pushComputerState();
    },

    refuseWhenArmed,

    async underKillSwitch(window, task) {
      refuseWhenArmed();
      joinSession(window);
      tasks += 1;
      killSwitch.start();
      try {
        return await task();
      } finally {
        tasks -= 1;
        stopIdlePoll();
      }
    },

    stopKillSwitchPoll: () => killSwitch.stop(),
    destroyOverlayWindow: overlay.destroyOverlayWindow,
  };
}
