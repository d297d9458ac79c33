import { ScriptedShell } from '../../../shell/scripted/ScriptedShell';
import { AgentWork } from '../../cad/AgentWork';
import { ended } from '../../os/testing/recordPrograms';
import type { ArchicadFacts } from '../facts';

/**
 * Returns the facts of a machine without Archicad, whose programs print nothing. Tests can override any of
 * them.
 */
export function testFacts(facts: Partial<ArchicadFacts> = {}): ArchicadFacts {
  const home = facts.home ?? '/home/ada';
  return {
    platform: process.platform,
    home,
    env: {},
    runProcess: async () => ended(),
    openWithSystem: async () => '',
    dialogs: new ScriptedShell().dialogs,
    agentWork: new AgentWork(home, 'archicad-state.json'),
    noteModelChanged: () => {},
    ...facts,
  };
}
