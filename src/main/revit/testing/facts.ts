import { createBackend } from '../../backend';
import { AgentWork } from '../../cad/AgentWork';
import type { RevitFacts } from '../facts';

/**
 * Returns the facts of a machine on which no Revit runs. A test overrides what it needs, such as the port of
 * a simulated Revit.
 */
export function testFacts(facts: Partial<RevitFacts> = {}): RevitFacts {
  const home = facts.home ?? '/home/ada';
  return {
    platform: process.platform,
    home,
    env: {},
    runProcess: async () => ({ stdout: '', stderr: '', exit_code: 0, timed_out: false, pid: 1 }),
    backend: createBackend(),
    agentWork: new AgentWork(home, 'revit-state.json'),
    ports: [],
    isPluginEnabled: () => false,
    noteModelChanged: () => {},
    ...facts,
  };
}
