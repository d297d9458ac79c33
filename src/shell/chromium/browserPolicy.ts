const POLICY = 'RemoteDebuggingAllowed';

/** Where administrators of Windows keep their rules for each browser, keyed by its program. */
const POLICY_KEYS: Readonly<Record<string, readonly [name: string, key: string] | undefined>> = {
  'chrome.exe': ['Chrome', 'Google\\Chrome'],
  'msedge.exe': ['Edge', 'Microsoft\\Edge'],
};

/**
 * Returns why the browser may not draw our windows, or null. Where this rule is set, it opens a bare window that nobody
 * can steer, or none.
 */
export async function reasonAgainst(
  program: string,
  query: (key: string, value: string) => Promise<string>,
): Promise<string | null> {
  const [name, key] = POLICY_KEYS[program.split('\\').at(-1)?.toLowerCase() ?? ''] ?? [];
  if (name === undefined) return null;
  const roots = ['HKLM', 'HKCU'].map((root) => query(`${root}\\SOFTWARE\\Policies\\${key}`, POLICY));
  const isForbidden = (await Promise.all(roots)).some((printed) => /REG_DWORD\s+0x0\b/.test(printed));
  if (!isForbidden) return null;
  return `An administrator of this computer does not let other programs use ${name}, which draws Dolva’s window. Ask them to allow it (policy “${POLICY}”), or install another browser: Chrome, Edge or Chromium.`;
}
