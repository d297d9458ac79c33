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

posixTest('a helper program that ends or can’t be started is started again after a pause', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const programs = ['/no/such/program', '/no/such/program', 'sh'];
  const starts: number[] = [];
  const start: StartProgram = () => {
    starts.push(performance.now());
    return spawn(programs.shift() ?? 'sh', ['-c', `echo "${starts.length} 0 0 0 800 600"; sleep 0.1`]);
  };
  const watch = new PointerWatch('darwin', start, 1000, 200);
  for (const x of [3, 4]) {
    await vi.waitFor(() => expect(watch.view?.pointer).toEqual({ x, y: 0 }), 2000);
    await vi.waitFor(() => expect(watch.view).toBeNull());
  }
  watch.stop();
  const pauses = starts.slice(1).map((time, index) => time - (starts[index] ?? 0));
  expect(Math.min(...pauses)).toBeGreaterThan(190);
  expect(warned).toHaveBeenCalledOnce();
});
