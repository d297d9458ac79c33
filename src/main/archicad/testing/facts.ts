import { AgentWork } from '../../cad/AgentWork';
import { ended } from '../../os/testing/recordPrograms';
import type { ArchicadFacts } from '../parts';

/** A machine without Archicad, whose programs say nothing; hand in what a test needs. */
export function testFacts(facts: Partial<ArchicadFacts> = {}): ArchicadFacts {
  const home = facts.home ?? '/home/ada';
  return {
    platform: process.platform,
    home,
    env: {},
    runProcess: async () => ended(),
    openWithSystem: async () => '',
    agentWork: new AgentWork(home, 'archicad-state.json'),
    noteModelChanged: () => {},
    ...facts,
  };
}
