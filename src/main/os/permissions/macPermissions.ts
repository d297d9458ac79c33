import type { PermissionKind } from '../../../shared/records/tools';
import { macProgram } from '../../../shell/macProgram';
import type { MacAccess } from './macAccess';
import type { PermissionSystem } from './permissionSystem';

const SETTINGS = 'x-apple.systempreferences:com.apple.preference.security?';

interface Guard {
  readonly pane: string;
  readonly place: string;
  readonly need: string;
  readonly request: string;
}

const guards = (program: string): Readonly<Record<'accessibility' | 'screen', Guard>> => ({
  accessibility: {
    pane: 'Privacy_Accessibility',
    place: 'System Settings → Privacy & Security → Accessibility',
    need: 'Accessibility permission is required for Dolva to control the mouse and keyboard.',
    request: `Dolva needs Accessibility to click, type, and press keys in other apps. Choose Open System Settings in the macOS window (or Open Settings here) and turn on ${program} under Privacy & Security → Accessibility. This step continues on its own once access is allowed.`,
  },
  screen: {
    pane: 'Privacy_ScreenCapture',
    place: 'System Settings → Privacy & Security → Screen Recording',
    need: 'Screen Recording permission is required for screenshots.',
    request: `Dolva needs Screen Recording to see what is on screen. Allow it when macOS asks. If System Settings opens, turn on ${program} under Privacy & Security → Screen Recording. macOS may require quitting and reopening ${program} after you turn it on. This step continues on its own once access is allowed.`,
  },
});
const RESTRICTED =
  'Screen Recording is restricted on this Mac by device management, so Dolva cannot ask for it.';

export function macPermissions(
  access: MacAccess,
  openAddress: (address: string) => Promise<void>,
  program = macProgram(),
): PermissionSystem {
  const { accessibility, screen } = guards(program);
  const guardOf = (kind: PermissionKind) => (kind === 'accessibility' ? accessibility : screen);
  const openSettings = (kind: PermissionKind) => openAddress(`${SETTINGS}${guardOf(kind).pane}`);
  return {
    pollMs: 500,
    stoppedText: 'Stopped while waiting for macOS permission',

    async permissionState(kind) {
      switch (kind) {
        case 'accessibility':
          return (await access.accessibilityTrusted(false)) ? 'present' : 'missing';
        case 'screen': {
          const state = await access.screenAccess(false);
          if (state === 'granted') return 'present';
          return state === 'restricted' ? state : 'missing';
        }
        case 'elevation':
          return 'present';
      }
    },

    async prompt(kind) {
      if (kind === 'elevation') return true;
      if (kind === 'accessibility') return access.accessibilityTrusted(true);
      if ((await access.screenAccess(true)) === 'granted') return true;
      // macOS asks this question only once, so the settings are opened as well.
      await openSettings(kind);
      return false;
    },

    openSettings,

    status: async () => ({
      accessibility: await access.accessibilityTrusted(false),
      screen: await access.screenAccess(false),
    }),

    permissionHint(kind, refusal) {
      const { need, place } = guardOf(kind);
      switch (refusal) {
        case 'restricted':
          return RESTRICTED;
        case 'declined':
          return `${need} Dolva asked for access and it was not enabled. Allow ${program} in ${place}, then try again.`;
        case 'missing':
          return `${need} Enable it in ${place}.`;
      }
    },

    permissionRequestDetail: (kind) => guardOf(kind).request,
  };
}
