/**
 * Returns the full path of PowerShell. With the name alone, Windows would search the working folder first,
 * which may contain a malicious program of this name.
 */
export function powerShellOf({ SystemRoot }: NodeJS.ProcessEnv): string {
  return `${SystemRoot}\\System32\\WindowsPowerShell\\v1.0\\powershell.exe`;
}

/**
 * First lines of each script. They set the output to UTF-8 instead of the console's legacy encoding, and
 * disable progress bars, which would be mixed with the errors.
 */
const BEGINNING = [
  "$ProgressPreference = 'SilentlyContinue';",
  'try { [Console]::OutputEncoding = New-Object Text.UTF8Encoding $false } catch { };',
  '$OutputEncoding = [Console]::OutputEncoding;',
].join(' ');

/** Makes a failing script print only the error message, without its source lines. */
export const withPlainError = (script: string): string =>
  `$ErrorActionPreference = 'Stop'; try { ${script} } catch { [Console]::Error.Write($_.Exception.GetBaseException().Message); exit 1 }`;

/** Returns a PowerShell expression for any JSON data. The data can't be executed as code. */
export const powerShellData = (data: unknown): string =>
  `(ConvertFrom-Json ([Text.Encoding]::UTF8.GetString([Convert]::FromBase64String('${Buffer.from(JSON.stringify(data)).toString('base64')}'))))`;

/** Widens the invisible console, because PowerShell truncates tables at its width. */
const WIDE_OUTPUT =
  'try { $size = $Host.UI.RawUI.BufferSize; $size.Width = 400; $Host.UI.RawUI.BufferSize = $size } catch { };';
/**
 * Stores the exit code of the last command. By default, PowerShell only returns 0 or 1, and `$LASTEXITCODE`
 * may belong to an earlier program.
 */
const KEEP_EXIT_CODE =
  'if ($?) { $global:DolvaExit = 0 } elseif ($LASTEXITCODE) { $global:DolvaExit = $LASTEXITCODE }';

/**
 * Returns the command that runs a script of any length. Without "Bypass", Windows blocks all script files
 * such as `npm.ps1`. PowerShell executes its input line by line, so the script is passed as a single line.
 * The exit is on a separate line, because inside the script it would truncate tables that are still being
 * formatted.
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
