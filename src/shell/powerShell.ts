/** Windows looks for a bare name in the working folder first, where anybody's project may hold such a program. */
export function powerShellOf({ SystemRoot }: NodeJS.ProcessEnv): string {
  return `${SystemRoot}\\System32\\WindowsPowerShell\\v1.0\\powershell.exe`;
}

/**
 * Settings at the start of every script: output in UTF-8 instead of the console's old character set, and no progress
 * bars, which would arrive among the errors.
 */
const BEGINNING = [
  "$ProgressPreference = 'SilentlyContinue';",
  'try { [Console]::OutputEncoding = New-Object Text.UTF8Encoding $false } catch { };',
  '$OutputEncoding = [Console]::OutputEncoding;',
].join(' ');

/** Has a script that fails print the reason alone, without its own lines and their places. */
export const withPlainError = (script: string): string =>
  `$ErrorActionPreference = 'Stop'; try { ${script} } catch { [Console]::Error.Write($_.Exception.GetBaseException().Message); exit 1 }`;

/** Returns an expression for data of any kind, none of which is read as code. */
export const powerShellData = (data: unknown): string =>
  `(ConvertFrom-Json ([Text.Encoding]::UTF8.GetString([Convert]::FromBase64String('${Buffer.from(JSON.stringify(data)).toString('base64')}'))))`;

/** PowerShell cuts tables at the width of the console, which nobody sees. */
const WIDE_OUTPUT =
  'try { $size = $Host.UI.RawUI.BufferSize; $size.Width = 400; $Host.UI.RawUI.BufferSize = $size } catch { };';
/** By itself, PowerShell ends with 0 or 1. The last program may have failed long before the last command succeeded. */
const KEEP_EXIT_CODE =
  'if ($?) { $global:DolvaExit = 0 } elseif ($LASTEXITCODE) { $global:DolvaExit = $LASTEXITCODE }';

/**
 * Returns how to run a script of any length. Without "Bypass", Windows refuses all scripts in files, such as `npm.ps1`.
 * PowerShell runs its input line by line, as if it were typed, so the script is passed in a single line. The exit has
 * a line of its own: inside the script, it would cut off tables that are still being laid out.
 */
export function powerShellRun(script: string, env: NodeJS.ProcessEnv) {
  const text = Buffer.from(`${script}\n${KEEP_EXIT_CODE}`, 'utf16le').toString('base64');
  return {
    file: powerShellOf(env),
    args: ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-Command', '-'],
    stdin: [
      `${BEGINNING} ${WIDE_OUTPUT} $DolvaExit = 1;`,
      `$script = [Text.Encoding]::Unicode.GetString([Convert]::FromBase64String('${text}'));`,
      '& ([scriptblock]::Create($script))\nexit $DolvaExit\n',
    ].join(' '),
  };
}
