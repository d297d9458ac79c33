import { AgentWork } from '../../cad/AgentWork';
import type { ProcessResult, RunProcessOptions } from '../../os/process';
import type { ArchicadFacts } from '../parts';

export const ended = (stdout = '', stderr = '', exit_code = 0): ProcessResult => ({
  ...{ stdout, stderr, exit_code, timed_out: false, pid: 1 },
});

/** A machine without Archicad, whose programs say nothing; hand in what a test needs. */
export function testFacts(facts: Partial<ArchicadFacts> = {}): ArchicadFacts {
  const home = facts.home ?? '/home/ada';
  return {
    platform: 'linux',
    home,
    env: {},
    runProcess: async () => ended(),
    openWithSystem: async () => '',
    agentWork: new AgentWork(home, 'archicad-state.json'),
    noteModelChanged: () => {},
    markModelStale: () => {},
    ...facts,
  };
}

/** Answers for each program by its command line, and keeps the lines in `calls`. */
export function recordPrograms(answer: (line: string) => ProcessResult | undefined) {
  const calls: string[] = [];
  const runProcess = async ({ file, args = [] }: RunProcessOptions) => {
    const line = [file, ...args].join(' ');
    calls.push(line);
    return answer(line) ?? ended();
  };
  return { calls, runProcess };
}
