import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';

interface Simulated {
  readonly port: number;
  /** A new home folder, which contains the document. */
  readonly home: string;
  readonly path: string;
}

/**
 * Opens a large document in a simulated CAD program. The program runs in its own process, so that it works in
 * parallel with the app.
 */
export async function withSimulated<Result>(
  program: 'archicad' | 'revit' | 'rhino',
  name: string,
  elements: number,
  work: (simulated: Simulated) => Promise<Result>,
): Promise<Result> {
  const home = mkdtempSync(join(tmpdir(), 'dolva-bench-'));
  const path = join(home, name);
  const options = ['--port', '0', '--elements', String(elements)];
  const simulator = spawn(process.execPath, ['scripts/simulate.mjs', program, path, ...options], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  try {
    const [line] = await once(createInterface(simulator.stdout), 'line');
    return await work({ port: Number(/:(\d+)/.exec(String(line))?.[1]), home, path });
  } finally {
    simulator.kill();
    rmSync(home, { recursive: true });
  }
}
