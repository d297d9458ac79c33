import { type ChildProcess, spawn } from 'node:child_process';
import { expect, vi } from 'vitest';
import { posixTest } from '../testing/systems';
import { PointerWatch, type StartProgram } from './PointerWatch';

posixTest(
  'a helper program reports the pointer, and is stopped when the position isn’t read any more',
  async () => {
    let program: ChildProcess | undefined;
    const lines = [
      'echo "5 6 0 0 800 600"',
      'printf "7 8 0 0 800 600 800 "',
      'sleep 0.1',
      'echo "0 400 300"',
    ];
    const start = vi.fn<StartProgram>(() => {
      program = spawn('sh', ['-c', [...lines, 'exec sleep 60'].join(';')]);
      return program;
    });
    expect(new PointerWatch('linux', start).view).toBeNull();
    expect(start).not.toHaveBeenCalled();

    const watch = new PointerWatch('darwin', start, 1000);
    expect(watch.view).toBeNull();
    const screens = [
      { x: 0, y: 0, width: 800, height: 600 },
      { x: 800, y: 0, width: 400, height: 300 },
    ];
    await vi.waitFor(() => expect(watch.view).toEqual({ pointer: { x: 7, y: 8 }, screens }));
    await vi.waitFor(() => expect(program?.signalCode).toBe('SIGTERM'));
  },
);
