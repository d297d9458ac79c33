import type { PermissionKind } from '../../../../shared/records/tools';

export interface ApprovalTexts {
  readonly heading: string;
  readonly primary: string;
}

const PERMISSIONS: Readonly<Record<string, PermissionKind>> = {
  os_permission_screen: 'screen',
  os_permission_accessibility: 'accessibility',
  os_permission_elevation: 'elevation',
};

const WINDOWS_HEADINGS: Readonly<Record<PermissionKind, string>> = {
  elevation: "Dolva can't control an app running as administrator.",
  screen: "Dolva can't see other windows right now.",
  accessibility: "Dolva can't reach UI Automation.",
};

const HEADINGS: Readonly<Record<PermissionKind, string>> = {
  elevation: WINDOWS_HEADINGS.elevation,
  screen: 'Dolva needs Screen Recording permission.',
  accessibility: 'Dolva needs Accessibility permission.',
};

interface ApprovalRequest extends ApprovalTexts {
  /** Whether approving it may do harm that can't be undone. */
  readonly isRisky?: true;
}

const OTHER_REQUEST: ApprovalRequest = {
  heading: 'Dolva needs your permission to continue.',
  primary: 'Approve',
};

const REQUESTS = new Map(
  Object.entries<ApprovalRequest>({
    plugin: {
      heading: 'Dolva wants to install a plugin on this computer.',
      primary: 'Install',
      isRisky: true,
    },
    subagents: { heading: 'Dolva wants to turn on subagents for this task.', primary: 'Turn on' },
    install: {
      heading: 'Dolva wants to install software on your computer.',
      primary: 'Approve',
      isRisky: true,
    },
    app_access: { heading: 'Dolva wants to open an application.', primary: 'Approve' },
    replace_file: { ...OTHER_REQUEST, isRisky: true },
    shell: { heading: 'Dolva wants to run a command.', primary: 'Run command', isRisky: true },
    destructive_shell: {
      heading: 'Dolva wants to run a command that may delete or overwrite files.',
      primary: 'Run command',
      isRisky: true,
    },
  }),
);

/** Returns the system permission that an approval is about, or null if only the user decides. */
export function permissionOf(kind: string): PermissionKind | null {
  return PERMISSIONS[kind] ?? null;
}

/** Whether a request must not take the focus itself, because a stray key could then approve something risky. */
export function needsDeliberateAnswer(kind: string): boolean {
  return REQUESTS.get(kind)?.isRisky === true;
}

export function approvalTexts(kind: string, platform: string): ApprovalTexts {
  const permission = permissionOf(kind);
  if (!permission) return REQUESTS.get(kind) ?? OTHER_REQUEST;
  return platform === 'win32'
    ? { heading: WINDOWS_HEADINGS[permission], primary: 'Re-check' }
    : { heading: HEADINGS[permission], primary: 'Open Settings' };
}
