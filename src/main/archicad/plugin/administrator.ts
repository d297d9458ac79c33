import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { sha256Of } from '../../../node/sha256';
import { powerShellData, powerShellOf, powerShellRun } from '../../../shell/powerShell';
import { errorOutputOf } from '../../os/process';
import type { ArchicadFacts } from '../facts';

/** Changes in folders that only administrators may write to on Windows. */
export interface ProtectedChanges {
  readonly remove: readonly string[];
  /** Copies that are made after the removals. Existing files are never overwritten. */
  readonly copies: readonly { readonly from: string; readonly to: string }[];
}

/** Time in ms that the user has to respond to Windows, perhaps after asking a colleague for the password. */
const ANSWER_MS = 10 * 60_000;
/** Exit code if the user chose "No". The error codes of Windows are smaller. */
const DECLINED = 70_000;

/**
 * Makes all changes or none, after Windows has asked the user once for an administrator's consent. Throws an
 * error with a message for the user if the changes were not made.
 */
export async function changeAsAdministrator(
  { env, runProcess }: Pick<ArchicadFacts, 'env' | 'runProcess'>,
  { remove, copies }: ProtectedChanges,
): Promise<void> {
  const sources = await Promise.all(
    copies.map(async (copy) => ({ ...copy, sha256: sha256Of(await readFile(copy.from)) })),
  );
  const folder = await mkdtemp(join(tmpdir(), 'dolva-administrator-'));
  try {
    const file = join(folder, 'changes.ps1');
    const script = Buffer.from(changeScript({ remove, copies: sources }));
    await writeFile(file, script);
    const command = powerShellRun(askScript(powerShellOf(env), file, sha256Of(script)), env);
    const ended = await runProcess({ ...command, timeoutMs: ANSWER_MS });
    if (ended.exit_code === 0) return;
    throw new Error(
      ended.exit_code === DECLINED || ended.timed_out
        ? 'Windows asked for an administrator’s consent and did not get it. Try again, and choose "Yes" there.'
        : `Windows could not change its add-ons (${errorOutputOf(ended) || `error ${ended.exit_code}`}). Close Archicad, then try again.`,
    );
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/**
 * Returns a script that runs the file as administrator. Other programs of the user can write to this file, so
 * the script checks first that it is unchanged.
 */
function askScript(powerShell: string, file: string, sha256: string): string {
  const begin = [
    `$bytes = [IO.File]::ReadAllBytes(${powerShellData(file)})`,
    '$digest = [Security.Cryptography.SHA256]::Create().ComputeHash($bytes)',
    `if ([BitConverter]::ToString($digest).Replace('-', '') -ne '${sha256}') { exit 1 }`,
    '& ([scriptblock]::Create([Text.Encoding]::UTF8.GetString($bytes)))',
  ].join('; ');
  const args = `-NoProfile -NonInteractive -ExecutionPolicy Bypass -Command "${begin}"`;
  return `
    $start = New-Object Diagnostics.ProcessStartInfo
    $start.FileName = ${powerShellData(powerShell)}
    $start.Arguments = ${powerShellData(args)}
    $start.Verb = 'runas'
    $start.UseShellExecute = $true
    $start.WindowStyle = 'Hidden'
    try { $process = [Diagnostics.Process]::Start($start) } catch {
      $reason = $_.Exception.GetBaseException()
      if ($reason.NativeErrorCode -eq 1223) { exit ${DECLINED} }
      [Console]::Error.Write($reason.Message)
      exit 1
    }
    $process.WaitForExit()
    exit $process.ExitCode`;
}

/** While Archicad runs, Windows lets its add-ons be renamed, but not deleted. */
const changeScript = (changes: object) => `
  $ErrorActionPreference = 'Stop'
  $changes = ${powerShellData(changes)}
  $moved = @{}
  $made = @()
  try {
    foreach ($path in $changes.remove) {
      $away = $path + '.replaced-' + [Guid]::NewGuid()
      [IO.File]::Move($path, $away)
      $moved[$path] = $away
    }
    foreach ($copy in $changes.copies) {
      $bytes = [IO.File]::ReadAllBytes($copy.from)
      $digest = [Security.Cryptography.SHA256]::Create().ComputeHash($bytes)
      if ([BitConverter]::ToString($digest).Replace('-', '') -ne $copy.sha256) { throw 'The file has changed.' }
      $file = [IO.File]::Open($copy.to, 'CreateNew')
      $made += $copy.to
      try { $file.Write($bytes, 0, $bytes.Length) } finally { $file.Close() }
    }
  } catch {
    $code = $_.Exception.GetBaseException().HResult -band 0xFFFF
    foreach ($path in $made) { [IO.File]::Delete($path) }
    foreach ($path in $moved.Keys) { [IO.File]::Move($moved[$path], $path) }
    exit [Math]::Max($code, 1)
  }
  foreach ($away in $moved.Values) { try { [IO.File]::Delete($away) } catch { } }
  exit 0`;
