import type { PermissionStatus } from '../../../shared/records/tools';

export interface PermissionRow {
  readonly title: string;
  readonly description: string;
  readonly badge?: { readonly ok: boolean; readonly text: string };
  /** Buttons that are shown while the badge isn't ok. */
  readonly actions?: readonly PermissionAction[];
}

export interface PermissionAction {
  readonly label: string;
  run(): Promise<unknown>;
}

export interface PermissionRows {
  readonly rows: readonly PermissionRow[];
  readonly note?: { readonly text: string; readonly isError: boolean };
}

const NOTHING: PermissionRows = {
  rows: [
    {
      title: 'Nothing to configure',
      description: 'Computer Use needs no permissions on this platform.',
    },
  ],
};

/** Returns the permissions that computer use needs on this platform, with their status. */
export function permissionRows(status: PermissionStatus | null): PermissionRows {
  switch (status?.platform) {
    case 'darwin':
      return macRows(status);
    case 'win32':
      return windowsRows(status);
    default:
      return NOTHING;
  }
}

function seesScreen({ screen }: PermissionStatus): boolean {
  return screen === 'granted' || screen === 'n/a';
}

function macRows(status: PermissionStatus): PermissionRows {
  const granted = (ok: boolean) => ({ ok, text: ok ? 'Granted' : 'Not granted' });
  const openSettings = (kind: 'accessibility' | 'screen'): PermissionAction => ({
    label: 'Open settings',
    run: () => dolva.permissions.openSettings(kind),
  });
  return {
    rows: [
      {
        title: 'Accessibility',
        description: 'Lets Dolva use the mouse and keyboard.',
        badge: granted(status.accessibility),
        actions: [
          { label: 'Request', run: () => dolva.permissions.requestAccessibility() },
          openSettings('accessibility'),
        ],
      },
      {
        title: 'Screen Recording',
        description: 'Lets Dolva see what is on the screen.',
        badge: granted(seesScreen(status)),
        actions: [openSettings('screen')],
      },
    ],
    note: status.helper
      ? undefined
      : { isError: true, text: 'This build of Dolva can’t see or press other apps on a Mac.' },
  };
}

function windowsRows(status: PermissionStatus): PermissionRows {
  const uia = status.uia === true;
  const captures = seesScreen(status);
  const elevated = status.elevated === true;
  const blank =
    'Captures come back blank while the screen is locked, while Windows shows the sign-in or UAC prompt, or when the remote-desktop window is minimized';
  const notes = [
    !captures && `${blank}${status.detail ? ` (${status.detail})` : ''}.`,
    !elevated && 'Dolva asks in the chat when a task needs an app running as administrator.',
  ].filter(Boolean);
  return {
    rows: [
      {
        title: 'UI Automation',
        description: 'Lets Dolva read and click controls in other apps.',
        badge: {
          ok: uia,
          text: uia ? 'Available' : status.helper === false ? 'Helper not built' : 'Unavailable',
        },
      },
      {
        title: 'Window capture',
        description: 'Lets Dolva see what is on the screen.',
        badge: { ok: captures, text: captures ? 'Working' : 'Blank' },
      },
      {
        title: 'Apps running as administrator',
        description: 'Windows does not let a normal app control an app running as administrator.',
        badge: { ok: elevated, text: elevated ? 'Dolva runs as administrator' : 'Off limits' },
      },
    ],
    note: notes.length > 0 ? { isError: false, text: notes.join(' ') } : undefined,
  };
}
