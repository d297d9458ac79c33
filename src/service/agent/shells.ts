/**
 * The agent's own commands. They are fixed texts: whatever comes from the user reaches them through the
 * environment, so that no file name or search text can change what a command does.
 */
export interface Shell {
  /** A name per line, folders with a separator behind. Takes DOLVA_FOLDER. */
  readonly listFolder: string;
  /**
   * Up to `MOST_FOUND` lines: the file, a NUL, the line's number, a colon, the beginning of the line. Takes
   * DOLVA_FOLDER and DOLVA_TEXT.
   */
  readonly findText: string;
  /** The beginning of a file; ends with code 3 when there is more. Takes DOLVA_FILE. */
  readonly readFile: string;
  /** Ends with code 1 when there is nothing. Takes DOLVA_FILE. */
  readonly exists: string;
  /** Takes DOLVA_FOLDER, DOLVA_FILE and DOLVA_TEXT. */
  readonly overwriteFile: string;
  /** Like `overwriteFile`, and fails when there is a file. */
  readonly createFile: string;
}

export const MOST_FOUND = 100;
const READ_LENGTH = 8000;
const LINE_LENGTH = 1000;

export const posix: Shell = {
  listFolder: 'ls -1Ap "$DOLVA_FOLDER/"',
  findText:
    `cd "$DOLVA_FOLDER" && grep -rnIiFs --null -e "$DOLVA_TEXT" . | head -n ${MOST_FOUND} | ` +
    `env LC_ALL=C cut -b 1-${LINE_LENGTH}`,
  readFile:
    `head -c ${READ_LENGTH} "$DOLVA_FILE" || exit 1; ` +
    `test "$(wc -c < "$DOLVA_FILE")" -le ${READ_LENGTH} || exit 3`,
  exists: 'test -e "$DOLVA_FILE"',
  overwriteFile: 'mkdir -p "$DOLVA_FOLDER" && printf \'%s\\n\' "$DOLVA_TEXT" > "$DOLVA_FILE"',
  createFile:
    'mkdir -p "$DOLVA_FOLDER" && test ! -e "$DOLVA_FILE" && printf \'%s\\n\' "$DOLVA_TEXT" > "$DOLVA_FILE"',
};

const powerShellCommand = (command: string) =>
  `$ErrorActionPreference = 'Stop'; [Console]::OutputEncoding = [Text.UTF8Encoding]::new(); ${command}`;

const writeText =
  '[IO.Directory]::CreateDirectory($env:DOLVA_FOLDER) | Out-Null; ' +
  '[IO.File]::WriteAllText($env:DOLVA_FILE, $env:DOLVA_TEXT + [char]10)';

export const powerShell: Shell = {
  listFolder: powerShellCommand(
    'Get-ChildItem -LiteralPath $env:DOLVA_FOLDER -Force | ' +
      "ForEach-Object { if ($_.PSIsContainer) { $_.Name + '/' } else { $_.Name } }",
  ),
  findText: powerShellCommand(
    'Set-Location -LiteralPath $env:DOLVA_FOLDER; ' +
      'Get-ChildItem -Recurse -File -ErrorAction SilentlyContinue | ' +
      'Select-String -SimpleMatch -Pattern $env:DOLVA_TEXT -ErrorAction SilentlyContinue | ' +
      `Where-Object { -not $_.Line.Contains([string][char]0) } | Select-Object -First ${MOST_FOUND} | ` +
      "ForEach-Object { $_.RelativePath($env:DOLVA_FOLDER) + [char]0 + $_.LineNumber + ':' + " +
      `$_.Line.Substring(0, [Math]::Min($_.Line.Length, ${LINE_LENGTH})) }`,
  ),
  readFile: powerShellCommand(
    '$reader = [IO.StreamReader]::new($env:DOLVA_FILE); ' +
      `$text = [char[]]::new(${READ_LENGTH}); $length = $reader.ReadBlock($text, 0, ${READ_LENGTH}); ` +
      '$more = $reader.Peek() -ge 0; $reader.Close(); [Console]::Out.Write($text, 0, $length); ' +
      'if ($more) { exit 3 }',
  ),
  exists: powerShellCommand('if (-not (Test-Path -LiteralPath $env:DOLVA_FILE)) { exit 1 }'),
  overwriteFile: powerShellCommand(writeText),
  createFile: powerShellCommand(
    `if (Test-Path -LiteralPath $env:DOLVA_FILE) { throw 'A file of this name has appeared.' }; ${writeText}`,
  ),
};
