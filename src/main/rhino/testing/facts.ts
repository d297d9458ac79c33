import { join } from 'node:path';
import { AgentWork } from '../../cad/AgentWork';
import type { RhinoFacts } from '../facts';

/**
 * Returns the facts of a machine on which no Rhino runs. A test overrides what it needs, such as the port of
 * a simulated Rhino.
 */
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
