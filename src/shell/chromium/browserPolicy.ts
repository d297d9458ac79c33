const POLICY = 'RemoteDebuggingAllowed';

/** Registry keys in which Windows administrators configure each browser, keyed by its program file. */
const POLICY_KEYS: Readonly<Record<string, readonly [name: string, key: string] | undefined>> = {
  'chrome.exe': ['Chrome', 'Google\\Chrome'],
  'msedge.exe': ['Edge', 'Microsoft\\Edge'],
};

/**
 * Returns the reason why the browser can't show our windows, or null. If this policy forbids remote
 * debugging, the browser opens an empty window that can't be controlled, or none.
 */
export async function browserBlockReason(
  program: string,
  query: (key: string, value: string) => Promise<string>,
): Promise<string | null> {
  const [name, key] = POLICY_KEYS[program.split('\\').at(-1)?.toLowerCase() ?? ''] ?? [];
  if (name === undefined) return null;
  const roots = ['HKLM', 'HKCU'].map((root) => query(`${root}\\SOFTWARE\\Policies\\${key}`, POLICY));
  const isForbidden = (await Promise.all(roots)).some((printed) => /REG_DWORD\s+0x0\b/.test(printed));
  if (!isForbidden) return null;
  return `An administrator of this computer has forbidden other programs to use ${name}, which displays Dolva’s window. Ask them to allow it (policy “${POLICY}”), or install another browser: Chrome, Edge or Chromium.`;
}
