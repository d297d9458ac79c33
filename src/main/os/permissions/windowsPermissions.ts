import type { HelperProbe } from '../accessibility/helperRecords';
import type { WindowHelper } from '../accessibility/windowHelper';
import { toToolError } from '../toolError';
import type { ElevationTarget, PermissionSystem } from './permissionSystem';

/**
 * Time in ms for which positive results are kept. Negative ones aren't, so that a tool continues as soon as
 * something works again.
 */
const PROBE_KEPT_MS = 10_000;
const INTEGRITY_KEPT_MS = 30_000;

const NO_HELPER =
  'The Windows window helper (dolva-ax.exe) is not built, so Dolva cannot read or press controls in other apps.';
const NO_UI_AUTOMATION =
  'UI Automation cannot reach other apps on this Windows session, so Dolva cannot read or press controls.';

const BLANK_CAPTURES = {
  trouble:
    'Window captures come back blank: the screen is locked, Windows is showing the sign-in or UAC prompt, or the remote-desktop window is minimized.',
  afterWait: 'Dolva waited and captures did not recover.',
  remedy: 'Unlock the screen or restore the remote-desktop window, then try again.',
};
const BLANK_CAPTURES_REQUEST =
  'Window captures come back blank, so Dolva cannot see the app. This happens while the screen is locked, while Windows shows the sign-in or UAC prompt, or when the remote-desktop window is minimized. Unlock the screen or restore the remote-desktop window. This step continues on its own once captures work; Re-check tries again now.';

const elevated = (app: string): typeof BLANK_CAPTURES => ({
  trouble: `${app} runs as administrator, and Windows does not let a normal app read or press controls in it.`,
  afterWait: 'Dolva asked and the app is still elevated.',
  remedy: `Restart ${app} without administrator rights, or start Dolva with Run as administrator, then try again.`,
});
const elevatedRequest = (app: string) =>
  `${app} is running as administrator. Windows blocks a normal app from reading or pressing controls in it. Close ${app} and start it normally, or quit Dolva and start it with Run as administrator. This step continues on its own once ${app} can be controlled; Re-check tries again now.`;

/** The functions of the helper that report what Windows allows. */
export type WindowsWitness = Pick<WindowHelper, 'helperExecutable' | 'helperProbe' | 'processIntegrity'>;

const capturesWork = ({ capture }: HelperProbe) => capture === 'ok' || capture === 'no-window';

export function windowsPermissions(
  helper: WindowsWitness,
  openAddress: (address: string) => Promise<void>,
): PermissionSystem {
  let probeValidUntil = 0;
  const integrityValidUntil = new Map<number, number>();

  const probe = async (): Promise<HelperProbe> => {
    probeValidUntil = 0;
    const answer = await helper.helperProbe();
    if (answer.uia && capturesWork(answer)) probeValidUntil = performance.now() + PROBE_KEPT_MS;
    return answer;
  };
  const works = async (test: (answer: HelperProbe) => boolean): Promise<boolean> =>
    performance.now() < probeValidUntil || (await probe().then(test, () => false));

  const isOpen = async ({ pid }: ElevationTarget): Promise<boolean> => {
    if (performance.now() < (integrityValidUntil.get(pid) ?? 0)) return true;
    integrityValidUntil.delete(pid);
    const { blocked } = await helper.processIntegrity(pid);
    if (!blocked) integrityValidUntil.set(pid, performance.now() + INTEGRITY_KEPT_MS);
    return !blocked;
  };

  return {
    pollMs: 1000,
    stoppedText: 'Stopped while waiting for permission',

    async permissionState(kind, target) {
      if (kind === 'elevation') return !target || (await isOpen(target)) ? 'present' : 'missing';
      const isBuilt = helper.helperExecutable() !== null;
      if (kind === 'accessibility') {
        // The user can't do anything to make this work.
        return isBuilt && (await works(({ uia }) => uia)) ? 'present' : 'restricted';
      }
      // Without the helper, the state is unknown. Windows has no such permission, so a capture can be tried.
      return !isBuilt || (await works(capturesWork)) ? 'present' : 'missing';
    },

    prompt: async () => true,
    openSettings: () => openAddress('ms-settings:privacy'),

    async status() {
      const nothing = { accessibility: false, screen: 'unknown', uia: false, elevated: false };
      if (!helper.helperExecutable()) {
        return { ...nothing, helper: false, detail: 'dolva-ax.exe is not built' };
      }
      try {
        const answer = await probe();
        const { uia, capture, captureError, elevatedSelf } = answer;
        const isGood = capturesWork(answer);
        return {
          accessibility: uia,
          uia,
          elevated: elevatedSelf,
          helper: true,
          screen: isGood ? 'granted' : 'denied',
          detail: isGood ? null : captureError || `capture ${capture}`,
        };
      } catch (error) {
        return { ...nothing, helper: true, detail: toToolError(error).message };
      }
    },

    permissionHint(kind, refusal, target) {
      if (kind === 'accessibility') return helper.helperExecutable() ? NO_UI_AUTOMATION : NO_HELPER;
      const { trouble, afterWait, remedy } =
        kind === 'screen' ? BLANK_CAPTURES : elevated(target?.app || 'The app');
      return refusal === 'declined' ? `${trouble} ${afterWait} ${remedy}` : `${trouble} ${remedy}`;
    },

    permissionRequestDetail: (kind, target) =>
      kind === 'elevation' ? elevatedRequest(target?.app || 'This app') : BLANK_CAPTURES_REQUEST,
  };
}
