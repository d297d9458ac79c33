import { spawnSync } from 'node:child_process';
import { FAILURE_TITLE, macAlert, showStartFailure } from '../../src/shell/host/failureWindow';

/** Commands that show an error dialog with programs of the operating system. */
const DIALOGS = {
  linux: (text) => [
    ['zenity', '--error', '--no-markup', `--title=${FAILURE_TITLE}`, `--text=${text}`],
    ['kdialog', '--title', FAILURE_TITLE, '--error', text],
  ],
  darwin: (text) => [macAlert(text)],
  win32: () => [
    [
      'powershell.exe',
      '-NoProfile',
      '-Command',
      '(New-Object -ComObject WScript.Shell).Popup($env:DOLVA_REASON, 0, $env:DOLVA_TITLE, 16)',
    ],
  ],
};

function show([program, ...args], text) {
  const env = { ...process.env, DOLVA_TITLE: FAILURE_TITLE, DOLVA_REASON: text };
  return !spawnSync(program, args, { stdio: 'ignore', windowsHide: true, env }).error;
}

/** Shows an error dialog without the app's files. Returns when the user has closed it. */
export async function sayWithoutApp(text, browser) {
  if ((DIALOGS[process.platform]?.(text) ?? []).some((dialog) => show(dialog, text))) return;
  if (browser) await showStartFailure(browser, text).catch(() => {});
  else show(['xmessage', '-center', `${FAILURE_TITLE}\n\n${text}`], text);
}
