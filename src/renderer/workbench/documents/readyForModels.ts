import type { Stop } from '../../../shared/lifecycle';
import { ExplorerStore } from '../../app/explorer/state/ExplorerStore';
import type { ExplorerState } from '../../app/explorer/state/treeState';
import { modelViewer } from '../../viewers/model/viewer';

/** Delay in ms that lets the page render the folder first. */
const AFTER_MS = 1000;

/**
 * Starts the model viewer and the IFC reader as soon as the explorer lists an IFC file, because starting them
 * takes longer than loading a small model.
 */
export function getReadyForModels(): Stop {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const check = ({ dirs }: ExplorerState, before?: ExplorerState) => {
    const isNew = Object.entries(dirs).some(
      ([folder, listing]) =>
        listing !== before?.dirs[folder] && listing.entries.some(({ name }) => /\.ifc$/i.test(name)),
    );
    if (!isNew) return;
    stop();
    timer = setTimeout(() => void start(), AFTER_MS);
  };
  const stop = ExplorerStore.subscribe(check);
  check(ExplorerStore.getState());
  return () => {
    stop();
    clearTimeout(timer);
  };
}

async function start(): Promise<void> {
  // If loading fails, it is tried again with the first model, and the error is shown then.
  const [{ startIfcReader }] = await Promise.all([
    import('../../models/loading/ifc/ifcLoader'),
    modelViewer.load(),
  ]).catch(() => [{ startIfcReader: () => {} }]);
  startIfcReader();
}
