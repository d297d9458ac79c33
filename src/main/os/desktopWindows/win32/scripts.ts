const USER32 = `
  using System;
  using System.Runtime.InteropServices;
  public struct DolvaRect { public int left, top, right, bottom; }
  public static class DolvaWin {
    [DllImport("user32.dll")] public static extern bool GetWindowRect(IntPtr window, out DolvaRect rect);
    [DllImport("user32.dll")] public static extern IntPtr GetForegroundWindow();
    [DllImport("user32.dll")] public static extern bool SetForegroundWindow(IntPtr window);
    [DllImport("user32.dll")] public static extern void keybd_event(byte key, byte scan, uint flags, UIntPtr extra);
    [DllImport("user32.dll")] public static extern bool ShowWindow(IntPtr window, int command);
    [DllImport("user32.dll")] public static extern bool IsIconic(IntPtr window);
    [DllImport("user32.dll")] public static extern IntPtr SetThreadDpiAwarenessContext(IntPtr context);
  }`;

/**
 * Functions for PowerShell. Windows reports scaled sizes until the thread asks for pixels (-3), which isn't
 * possible on systems before 2016. The output stream is opened again, because that of PowerShell isn't UTF-8.
 * Only the program in front may bring another window to the front, unless the Alt key (18) is pressed.
 */
const OPERATIONS = `
  $ErrorActionPreference = 'Stop';
  Add-Type -TypeDefinition '${USER32}';
  $utf8 = New-Object System.Text.UTF8Encoding $false;
  $output = New-Object System.IO.StreamWriter ([Console]::OpenStandardOutput()), $utf8;
  $output.AutoFlush = $true;

  function Get-DolvaWindows($request) {
    try { [void][DolvaWin]::SetThreadDpiAwarenessContext([IntPtr](-3)); } catch { };
    $front = [DolvaWin]::GetForegroundWindow();
    if ($null -eq $request.pid) { $processes = Get-Process; }
    else { $processes = Get-Process -Id $request.pid -ErrorAction SilentlyContinue; };
    foreach ($process in $processes) {
      $window = $process.MainWindowHandle;
      if ($null -eq $window -or $window -eq 0) { continue; };
      $rect = New-Object DolvaRect;
      [void][DolvaWin]::GetWindowRect($window, [ref]$rect);
      $size = @{ width = $rect.right - $rect.left; height = $rect.bottom - $rect.top; };
      @{
        id = [string]$window;
        app = $process.ProcessName;
        title = $process.MainWindowTitle;
        bounds = @{ x = $rect.left; y = $rect.top; } + $size;
        focused = ($window -eq $front);
      };
    };
  };

  function Set-DolvaFocus($request) {
    $window = [IntPtr][long]$request.hwnd;
    if ([DolvaWin]::IsIconic($window)) { [void][DolvaWin]::ShowWindow($window, 9); };
    [void][DolvaWin]::SetForegroundWindow($window);
    if ([DolvaWin]::GetForegroundWindow() -ne $window) {
      [DolvaWin]::keybd_event(18, 0, 0, [UIntPtr]::Zero);
      [void][DolvaWin]::SetForegroundWindow($window);
      [DolvaWin]::keybd_event(18, 0, 2, [UIntPtr]::Zero);
    };
    $ok = [DolvaWin]::GetForegroundWindow() -eq $window;
    $owner = Get-Process | Where-Object { $_.MainWindowHandle -eq $window } | Select-Object -First 1;
    @{ ok = $ok; app = [string]$owner.ProcessName; };
  };

  function Invoke-DolvaOp($request) {
    if ($request.op -eq 'list') {
      ConvertTo-Json -InputObject @(Get-DolvaWindows $request) -Compress -Depth 4;
    } elseif ($request.op -eq 'focus') {
      ConvertTo-Json -InputObject (Set-DolvaFocus $request) -Compress;
    } else {
      throw ('unknown op ' + $request.op);
    };
  };`;

/**
 * Handles one request per line until its input ends. Depending on its version, PowerShell may read the input
 * itself and provide it as `$input`.
 */
export const HOST_SCRIPT = `${OPERATIONS}
  function Write-DolvaReply($line) {
    if ($line.Trim() -eq '') { return; };
    $id = 'null';
    try {
      $request = ConvertFrom-Json $line;
      $id = [string]$request.id;
      $result = Invoke-DolvaOp $request;
      $output.WriteLine('{"id":' + $id + ',"ok":true,"result":' + $result + '}');
    } catch {
      $reason = ConvertTo-Json -InputObject $_.Exception.Message -Compress;
      $output.WriteLine('{"id":' + $id + ',"ok":false,"error":' + $reason + '}');
    };
  };

  $output.WriteLine('{"ready":true}');
  foreach ($line in $input) { Write-DolvaReply $line; };
  while ($null -ne ($line = [Console]::In.ReadLine())) { Write-DolvaReply $line; };`;

/** Returns a script that prints the windows of one or all processes as a JSON list. */
export function listScript(pid: number | null): string {
  return oneShot(`$output.WriteLine((Invoke-DolvaOp @{ op = 'list'; pid = ${pid ?? '$null'}; }));`);
}

/** Returns a script that prints the app's name, then "ok" or "failed" on a second line. */
export function focusScript(window: string): string {
  return oneShot(`
    $done = Set-DolvaFocus @{ hwnd = '${window}'; };
    $output.WriteLine($done.app);
    if ($done.ok) { $output.WriteLine('ok'); } else { $output.WriteLine('failed'); };`);
}

/** Returns a script in a single line, because PowerShell runs its input line by line, as if it were typed. */
function oneShot(work: string): string {
  const failure = '[Console]::Error.WriteLine($_.Exception.Message); exit 1;';
  const script = `try { ${OPERATIONS} ${work} } catch { ${failure} };`;
  return `${script.replace(/\s*\n\s*/g, ' ')}\n`;
}
