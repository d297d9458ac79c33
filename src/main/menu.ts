import type { MenuEntry } from '../shell/shell';
import type { MainWindows } from './windows';

const SEPARATOR: MenuEntry = { kind: 'separator' };
const standard = (role: Extract<MenuEntry, { kind: 'standard' }>['role']): MenuEntry => ({
  kind: 'standard',
  role,
});

export function buildAppMenu(
  windows: MainWindows,
  appName: string,
  platform: NodeJS.Platform,
): readonly MenuEntry[] {
  const isMac = platform === 'darwin';
  const appMenu: MenuEntry = {
    kind: 'menu',
    label: appName,
    entries: [
      standard('about'),
      SEPARATOR,
      {
        kind: 'item',
        label: 'Settings…',
        accelerator: 'CmdOrCtrl+,',
        run: () => windows.forwardMenuCommand('settings'),
      },
      { kind: 'item', label: 'Check for Updates…', run: () => windows.forwardMenuCommand('check-updates') },
      SEPARATOR,
      standard('services'),
      SEPARATOR,
      standard('hide'),
      standard('hide-others'),
      standard('show-all'),
      SEPARATOR,
      { kind: 'item', label: 'Log Out', run: () => windows.forwardMenuCommand('log-out') },
      standard('quit'),
    ],
  };
  const fileMenu: MenuEntry = {
    kind: 'menu',
    label: 'File',
    entries: [
      {
        kind: 'item',
        label: 'New Window',
        accelerator: 'CmdOrCtrl+Shift+N',
        run: () => windows.createMainWindow({ intro: false }),
      },
      SEPARATOR,
      standard(isMac ? 'close' : 'quit'),
    ],
  };
  return [
    ...(isMac ? [appMenu] : []),
    fileMenu,
    { kind: 'standard-menu', menu: 'edit' },
    { kind: 'standard-menu', menu: 'view' },
    { kind: 'standard-menu', menu: 'window' },
    { kind: 'standard-menu', menu: 'help' },
  ];
}
