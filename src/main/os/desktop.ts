import type { Owner } from '../../shared/lifecycle';
import type { DesktopShell } from '../../shell/shell';
import type { ComputerUseServices } from '../services/computerUse';
import { createWindowHelper, type WindowHelper } from './accessibility/windowHelper';
import { AppLeases } from './computer/apps/AppLeases';
import { type AppWindows, createAppWindows } from './computer/apps/appWindows';
import { type CallQueues, createCallQueues } from './computer/apps/callQueues';
import { createListedWindows, type ListedWindows } from './computer/apps/listedWindows';
import { type ComputerUse, createComputerUse } from './computer/computerUse';
import { createDesktopWindows, type DesktopWindows } from './desktopWindows/desktopWindows';
import { createPermissions, type Permissions } from './permissions/permissions';
import type { RunProcess } from './process';

/** The other programs on the user's desktop, as far as the core sees and drives them. */
export interface Desktop
  extends WindowHelper,
    Permissions,
    DesktopWindows,
    ComputerUse,
    ComputerUseServices,
    AppWindows,
    ListedWindows,
    CallQueues {
  readonly leases: AppLeases;
}

export interface DesktopNeeds {
  readonly platform: NodeJS.Platform;
  readonly shell: DesktopShell;
  readonly owner: Owner;
  readonly runProcess: RunProcess;
  readonly anyGateOpen: () => boolean;
}

export function createDesktop({ platform, shell, owner, runProcess, anyGateOpen }: DesktopNeeds): Desktop {
  const { openAddress } = shell.system;
  const helper = createWindowHelper({ platform, runProcess, app: shell.app });
  const permissions = createPermissions({ platform, runProcess, helper, openAddress });
  const { ensurePermissions } = permissions;
  const desktopWindows = createDesktopWindows({ platform, shell, owner, ensurePermissions, runProcess });
  const { encodePng } = desktopWindows;
  const leases = new AppLeases();
  return {
    leases,
    releaseRunLeases: leases.releaseRunLeases,
    ...helper,
    ...permissions,
    ...desktopWindows,
    ...createComputerUse(shell),
    ...createAppWindows({
      ...{ platform, helper, leases, ensurePermissions, encodePng, anyGateOpen },
      windows: shell.windows,
    }),
    ...createListedWindows({ helper, ensurePermissions, encodePng }),
    ...createCallQueues(),
  };
}
