import type { Stop } from '../../../shared/lifecycle';
import { ExplorerStore } from '../../app/explorer/ExplorerStore';
import type { ExplorerState } from '../../app/explorer/treeState';
import { modelViewer } from '../../viewers/model/viewer';

/** Gives the page time to draw the folder first. */
const AFTER_MS = 1000;

/**
 * Starts the viewer and the reader of IFC models as soon as the explorer shows one: together they take longer
 * than a small model.
 */
export function getReadyForModels(): Stop {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const look = ({ dirs }: ExplorerState, before?: ExplorerState) => {
    const isNew = Object.entries(dirs).some(
      ([folder, listing]) =>
        listing !== before?.dirs[folder] && listing.entries.some(({ name }) => /\.ifc$/i.test(name)),
    );
    if (!isNew) return;
    stop();
    timer = setTimeout(() => void start(), AFTER_MS);
  };
  const stop = ExplorerStore.subscribe(look);
  look(ExplorerStore.getState());
  return () => {
    stop();
    clearTimeout(timer);
  };
}

async function start(): Promise<void> {
  // What can't be had now is asked for again with the first model, and told then.
  const [{ startIfcReader }] = await Promise.all([
    import('../../models/loading/ifc/ifcLoader'),
    modelViewer.load(),
  ]).catch(() => [{ startIfcReader: () => {} }]);
  startIfcReader();
}
