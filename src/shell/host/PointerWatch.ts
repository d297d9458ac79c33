import { type ChildProcess, spawn } from 'node:child_process';
import type { Rectangle } from '../shell';

export interface PointerView {
  readonly pointer: { readonly x: number; readonly y: number };
  /** Bounds of all screens, in the same units as the pointer. */
  readonly screens: readonly Rectangle[];
}

export type StartProgram = (program: string, args: readonly string[]) => ChildProcess;

/**
 * Time in ms without a request after which the helper program is stopped. It isn't stopped earlier, because
 * starting it takes a second.
 */
const IDLE_MS = 30_000;

/** Time in ms after which the helper program is started again if it has ended by itself. */
const RESTART_MS = 2000;

/**
 * Prints the position of the pointer and the bounds of all screens in one line. The y axis is flipped,
 * because Cocoa's origin is at the bottom.
 */
const MAC_SCRIPT = `
  ObjC.import('AppKit');
  const output = $.NSFileHandle.fileHandleWithStandardOutput;
  while (true) {
    const frames = $.NSScreen.screens.js.map((screen) => screen.frame);
    const bottom = frames[0].size.height;
    const pointer = $.NSEvent.mouseLocation;
    const numbers = frames.flatMap(({ origin, size }) =>
      [origin.x, bottom - origin.y - size.height, size.width, size.height]);
    const line = [pointer.x, bottom - pointer.y, ...numbers].map(Math.floor).join(' ') + '\\n';
    output.writeData($(line).dataUsingEncoding($.NSUTF8StringEncoding));
    delay(0.05);
  }`;

/**
 * Prints the same for Windows. While the screen is locked or an administrator's prompt is open, the position
 * is unknown and nothing is printed. `Cursor.Position` would return a corner of the screen then.
 */
const WINDOWS_SCRIPT = `
  $ErrorActionPreference = 'Stop';
  Add-Type -AssemblyName System.Windows.Forms;
  Add-Type -TypeDefinition '
    using System.Runtime.InteropServices;
    public struct DolvaPoint { public int x, y; }
    public static class DolvaPointer {
      [DllImport("user32.dll")] public static extern bool GetCursorPos(out DolvaPoint point);
    }';
  $pointer = New-Object DolvaPoint;
  while ($true) {
    if ([DolvaPointer]::GetCursorPos([ref]$pointer)) {
      $numbers = @($pointer.x, $pointer.y);
      foreach ($screen in [Windows.Forms.Screen]::AllScreens) {
        $bounds = $screen.Bounds;
        $numbers += $bounds.X, $bounds.Y, $bounds.Width, $bounds.Height;
      };
      [Console]::Out.WriteLine($numbers -join ' ');
    };
    Start-Sleep -Milliseconds 50;
  }`;

const PROGRAMS: Partial<Record<NodeJS.Platform, readonly [program: string, ...args: string[]]>> = {
  darwin: ['osascript', '-l', 'JavaScript', '-e', MAC_SCRIPT],
  win32: [
    'powershell.exe',
    '-NoProfile',
    '-NonInteractive',
    '-EncodedCommand',
    Buffer.from(WINDOWS_SCRIPT, 'utf16le').toString('base64'),
  ],
};

const startProgram: StartProgram = (program, args) =>
  spawn(program, args, { stdio: ['ignore', 'pipe', 'ignore'], windowsHide: true });

/**
 * Tracks the position of the pointer with a small helper program of the system, as long as `view` is read
 * regularly.
 */
export class PointerWatch {
  #program: ChildProcess | null = null;
  #view: PointerView | null = null;
  #idle: NodeJS.Timeout | undefined;
  #isFailureReported = false;

  constructor(
    private readonly platform: NodeJS.Platform,
    private readonly start = startProgram,
    private readonly idleMs = IDLE_MS,
    private readonly restartMs = RESTART_MS,
  ) {}

  /** Latest position. Null until the program has reported one, and on unsupported platforms. */
  get view(): PointerView | null {
    const [program, ...args] = PROGRAMS[this.platform] ?? [];
    if (program === undefined) return null;
    clearTimeout(this.#idle);
    this.#idle = setTimeout(() => this.stop(), this.idleMs).unref();
    this.#program ??= this.#follow(this.start(program, args));
    return this.#view;
  }

  stop(): void {
    clearTimeout(this.#idle);
    this.#program?.kill();
    this.#program = null;
    this.#view = null;
  }

  #follow(program: ChildProcess): ChildProcess {
    let text = '';
    const startAgain = () => {
      if (this.#program !== program) return;
      this.#view = null;
      setTimeout(() => {
        if (this.#program === program) this.#program = null;
      }, this.restartMs).unref();
    };
    program.on('exit', startAgain);
    program.on('error', (error) => {
      if (!this.#isFailureReported) {
        console.warn('[shell] the position of the pointer is unknown:', error.message);
      }
      this.#isFailureReported = true;
      startAgain();
    });
    program.stdout?.setEncoding('utf8').on('data', (piece: string) => {
      const lines = (text + piece).split('\n');
      text = lines.pop() ?? '';
      const last = lines.at(-1);
      if (last !== undefined && this.#program === program)
        this.#view = viewOf(last.trim().split(' ').map(Number));
    });
    program.unref();
    return program;
  }
}

function viewOf([pointerX = 0, pointerY = 0, ...numbers]: readonly number[]): PointerView {
  const screens = Array.from({ length: Math.floor(numbers.length / 4) }, (_, index) => {
    const [x = 0, y = 0, width = 0, height = 0] = numbers.slice(index * 4);
    return { x, y, width, height };
  });
  return { pointer: { x: pointerX, y: pointerY }, screens };
}
