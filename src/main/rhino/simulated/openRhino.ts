import { join } from 'node:path';
import type { BuildingOptions } from '../../../simulators/house/placedBuilding';
import { type RhinoSimulator, startRhinoSimulator } from '../../../simulators/rhino/startRhinoSimulator';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { AgentWork } from '../../cad/AgentWork';
import { onTestEnd } from '../../cad/testing/onTestEnd';
import { createRhinoBridge } from '../bridge';
import type { RhinoFacts } from '../facts';
import { createRhinoJournals } from '../journal';
import { createRhinoModels } from '../models/models';
import type { ReadRhinoFile } from '../models/SavedModels';
import { readRhinoFile } from '../reader/readRhinoFile';
import { testFacts } from '../testing/facts';

/** Reads files in this process, because the separate one that the app uses must be built first. */
const readHere: ReadRhinoFile = (path, glb, progress) => readRhinoFile(path, glb, progress);

/**
 * Starts a simulated Rhino with a house or another building open, and creates what the parts of the link to
 * Rhino need.
 */
export async function openRhino(given: Partial<RhinoFacts> = {}, building: BuildingOptions = {}) {
  const home = temporaryFolder();
  const path = join(home, 'House.3dm');
  const rhino = await startRhinoSimulator({ port: 0, project: path, home, ...building });
  onTestEnd(() => rhino.stop());
  const facts = testFacts({
    home,
    ports: [rhino.port],
    agentWork: new AgentWork(home, 'rhino-state.json'),
    ...given,
  });
  const bridge = createRhinoBridge(facts);
  const sent = (route: string): RhinoSimulator['requests'] =>
    rhino.requests.filter(({ command }) => command === route);
  return {
    home,
    path,
    rhino,
    facts,
    bridge,
    sent,
    journals: createRhinoJournals(facts),
    models: createRhinoModels(facts, bridge, readHere),
  };
}
