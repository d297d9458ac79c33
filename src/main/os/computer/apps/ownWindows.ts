import type { ShellWindows } from '../../../../shell/shell';
import type { HelperWindow } from '../../accessibility/helperRecords';

const OWN_BUNDLE = 'ai.tarsk.dolva';
const OWN_NAMES: readonly string[] = ['dolva', 'dolva.app', 'dolva.exe', OWN_BUNDLE, `${OWN_BUNDLE}.dev`];

export const OWN_APP = { bundleId: OWN_BUNDLE, name: 'Dolva' } as const;

/** Whether one of the names belongs to this app. */
export function isSelfApp(...names: readonly string[]): boolean {
  return names.some((name) => OWN_NAMES.includes(name.trim().toLowerCase()));
}

/** Whether a window belongs to this app. The system may list it as a window of the browser that shows it. */
export function isOwnWindow({ pid, owner }: HelperWindow, { processId }: ShellWindows): boolean {
  return pid === processId || isSelfApp(owner);
}
