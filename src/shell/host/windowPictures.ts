import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { inflateRaw } from 'node:zlib';
import type { CaptureSource } from '../shell';

interface Size {
  readonly width: number;
  readonly height: number;
}

/** Runs a script and returns its output. */
export type RunPowerShell = (script: string) => Promise<string>;

const TIMEOUT_MS = 20_000;
const MAX_OUTPUT_BYTES = 512 * 1024 * 1024;

/** Captures windows by letting them draw themselves into a bitmap. This also works for covered windows. */
const DOLVA_PICTURES = `
  using System;
  using System.Drawing;
  using System.Drawing.Imaging;
  using System.IO;
  using System.IO.Compression;
  using System.Runtime.InteropServices;
  public static class DolvaPictures {
    struct Edges { public int Left, Top, Right, Bottom; }
    [DllImport("user32.dll")] static extern IntPtr SetThreadDpiAwarenessContext(IntPtr context);
    [DllImport("user32.dll")] static extern bool GetWindowRect(IntPtr window, out Edges edges);
    [DllImport("user32.dll")] static extern bool IsIconic(IntPtr window);
    [DllImport("user32.dll")] static extern bool PrintWindow(IntPtr window, IntPtr canvas, uint flags);

    public static string Of(IntPtr window, int width, int height) {
      try { SetThreadDpiAwarenessContext(new IntPtr(-3)); } catch (EntryPointNotFoundException) { }
      Edges edges;
      if (IsIconic(window) || !GetWindowRect(window, out edges)) return null;
      if (edges.Right <= edges.Left || edges.Bottom <= edges.Top) return null;
      var size = new Size(edges.Right - edges.Left, edges.Bottom - edges.Top);
      using (var picture = new Bitmap(size.Width, size.Height, PixelFormat.Format32bppRgb)) {
        using (var graphics = Graphics.FromImage(picture)) {
          var canvas = graphics.GetHdc();
          var isDrawn = PrintWindow(window, canvas, 2);
          graphics.ReleaseHdc(canvas);
          if (!isDrawn) return null;
        }
        return Pack(picture, width, height);
      }
    }

    public static string Pack(Bitmap picture, int width, int height) {
      var scale = Math.Min(1, Math.Min((double)width / picture.Width, (double)height / picture.Height));
      Func<int, int> fit = side => Math.Max(1, (int)Math.Round(side * scale));
      var area = new Rectangle(0, 0, fit(picture.Width), fit(picture.Height));
      using (var fitting = new Bitmap(area.Width, area.Height, PixelFormat.Format32bppRgb))
      using (var packed = new MemoryStream()) {
        using (var graphics = Graphics.FromImage(fitting)) graphics.DrawImage(picture, area);
        var data = fitting.LockBits(area, ImageLockMode.ReadOnly, PixelFormat.Format32bppArgb);
        var pixels = new byte[area.Width * area.Height * 4];
        Marshal.Copy(data.Scan0, pixels, 0, pixels.Length);
        fitting.UnlockBits(data);
        using (var deflate = new DeflateStream(packed, CompressionMode.Compress, true)) {
          deflate.Write(pixels, 0, pixels.Length);
        }
        return area.Width + " " + area.Height + " " + Convert.ToBase64String(packed.ToArray());
      }
    }
  }`;

/**
 * Returns a script that prints one line for each window: its handle, its title in Base64 and the result of
 * `DolvaPictures`.
 */
const pictureScript = ({ width, height }: Size) => `
  $ErrorActionPreference = 'Stop';
  try {
    Add-Type -ReferencedAssemblies System.Drawing -TypeDefinition '${DOLVA_PICTURES}';
    foreach ($process in Get-Process) {
      $window = $process.MainWindowHandle;
      if ($null -eq $window -or $window -eq 0 -or -not $process.Responding) { continue; };
      $picture = [DolvaPictures]::Of($window, ${width}, ${height});
      if (-not $picture) { continue; };
      $title = [Convert]::ToBase64String([Text.Encoding]::UTF8.GetBytes($process.MainWindowTitle));
      [Console]::Out.WriteLine([string]$window + ' ' + $title + ' ' + $picture);
    };
  } catch {
    [Console]::Error.WriteLine($_.Exception.Message);
    exit 1;
  };`;

const inflate = promisify(inflateRaw);

export const runPowerShell: RunPowerShell = async (script) => {
  const encoded = Buffer.from(script, 'utf16le').toString('base64');
  const args = ['-NoProfile', '-NonInteractive', '-EncodedCommand', encoded];
  const options = { windowsHide: true, timeout: TIMEOUT_MS, maxBuffer: MAX_OUTPUT_BYTES };
  const running = promisify(execFile)('powershell.exe', args, options);
  // PowerShell may wait for the end of its input.
  running.child.stdin?.end();
  try {
    return (await running).stdout;
  } catch (error) {
    // The message of the error contains the whole script.
    const { stderr } = error as { readonly stderr?: string };
    throw new Error(stderr?.trim() || 'Windows did not hand out pictures of its windows.');
  }
};

export async function picturesOfWindows(run: RunPowerShell, size: Size): Promise<readonly CaptureSource[]> {
  const lines = (await run(pictureScript(size))).split('\n').filter((line) => line.trim() !== '');
  return Promise.all(
    lines.map(async (line) => {
      const [id = '', title = '', width, height, pixels = ''] = line.split(' ');
      return {
        id,
        name: Buffer.from(title, 'base64').toString(),
        thumbnail: {
          width: Number(width),
          height: Number(height),
          pixels: await inflate(Buffer.from(pixels, 'base64')),
        },
      };
    }),
  );
}
