import { join } from 'node:path';
import { AgentWork } from '../../cad/AgentWork';
import type { RhinoFacts } from '../parts';

/** A machine on which no Rhino runs; hand in what a test needs, such as the port of a simulated one. */
export function testFacts(facts: Partial<RhinoFacts> = {}): RhinoFacts {
  const home = facts.home ?? '/home/ada';
  return {
    platform: process.platform,
    home,
    env: {},
    runProcess: async () => ({ stdout: '', stderr: '', exit_code: 0, timed_out: false, pid: 1 }),
    agentWork: new AgentWork(home, 'rhino-state.json'),
    ports: [],
    shippedPlugin: join(home, 'dolva-rhino'),
    noteModelChanged: () => {},
    ...facts,
  };
}
