import type { Owner } from '../../shared/lifecycle';
import { PERMISSION_KINDS } from '../../shared/records/tools';
import type { DesktopShell } from '../../shell/shell';
import type { HandlersOf } from '../handlers/handler';
import type { MainWindows } from '../windows';
import { createWindowHelper, type WindowHelper } from './accessibility/windowHelper';
import { AppLeases } from './computer/apps/AppLeases';
import { type AppWindows, createAppWindows } from './computer/apps/appWindows';
import { type CallQueues, createCallQueues } from './computer/apps/callQueues';
import { createListedWindows, type ListedWindows } from './computer/apps/listedWindows';
import { createOwnPresses } from './computer/apps/ownPresses';
import { type ComputerUse, createComputerUse } from './computer/computerUse';
import { createDesktopWindows, type DesktopWindows } from './desktopWindows/desktopWindows';
import { createPermissions, type Permissions } from './permissions/permissions';
import type { RunProcess } from './process';

/** Gives access to other programs on the user's desktop. */
export interface Desktop {
  readonly handlers: HandlersOf<'desktop'>;
  readonly permissions: Permissions;
  /** The native program that reads and presses controls. */
  readonly helper: WindowHelper;
  readonly windows: DesktopWindows & ListedWindows;
  /** Controls programs for agents, and knows which agent controls which program. */
  readonly apps: AppWindows & CallQueues & { readonly leases: AppLeases };
  readonly computer: ComputerUse;
  /** Removes the signs of the agent's work in other programs. */
  stop(): void;
}

export interface DesktopNeeds {
  readonly platform: NodeJS.Platform;
  readonly shell: DesktopShell;
  readonly owner: Owner;
  readonly runProcess: RunProcess;
  readonly anyGateOpen: () => boolean;
  readonly mainWindows: MainWindows['mainWindows'];
}

export function createDesktop({
  platform,
  shell,
  owner,
  runProcess,
  anyGateOpen,
  mainWindows,
}: DesktopNeeds): Desktop {
  const { openAddress } = shell.system;
  const helper = createWindowHelper({ platform, runProcess, app: shell.app });
  const permissions = createPermissions({ platform, runProcess, helper, openAddress });
  const { ensurePermissions } = permissions;
  const leases = new AppLeases();
  const computer = createComputerUse({ shell, mainWindows, isAnyAppHeld: () => leases.anyHeld });
  const ownPresses = createOwnPresses(mainWindows);
  return {
    handlers: {
      APPROVAL_RESPOND: (_caller, id, approved) => permissions.answerApproval(id, approved),
      PERM_CHECK: () => permissions.permissionStatus(),
      PERM_REQUEST_ACCESSIBILITY: () => permissions.promptAccessibility(),
      PERM_OPEN_SETTINGS: (_caller, kind) => permissions.openPermissionSettings(kind),
      PERM_PROMPT: async (_caller, kind) => {
        if (PERMISSION_KINDS.includes(kind)) await permissions.requestPermission(kind);
      },
      COMPUTER_SET_ACTIVE: ({ window }, active) => computer.setActive(active === true, window),
      COMPUTER_RESET_KILL_SWITCH: () => computer.resetKillSwitch(),
      COMPUTER_OWN_PRESS_READY: ({ page }, id) => ownPresses.pageReady(page.id, id),
      COMPUTER_OWN_PRESS_IGNORED: (_caller, id) => ownPresses.pageIgnored(id),
    },
    permissions,
    helper,
    windows: {
      ...createDesktopWindows({ platform, shell, owner, ensurePermissions, runProcess }),
      ...createListedWindows({ helper, ensurePermissions }),
    },
    apps: {
      leases,
      ...createAppWindows({
        platform,
        helper,
        leases,
        ensurePermissions,
        anyGateOpen,
        ownPresses,
        windows: shell.windows,
      }),
      ...createCallQueues(),
    },
    computer,
    stop() {
      computer.stopKillSwitchPoll();
      computer.destroyOverlayWindow();
    },
  };
}
