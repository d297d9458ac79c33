import { extname } from 'node:path';
import { kindAt } from '../../../shell/kindAt';
import { isProgramOccupied } from '../../cad/requests/bridgeRequest';
import type { IndexAdapter } from '../../modelIndex/session';
import type { RhinoBridge } from '../bridge';
import type { RhinoModels } from '../models/models';
import { RhinoFileIndexSession } from './RhinoFileIndexSession';
import { RhinoLiveIndexSession } from './RhinoLiveIndexSession';

interface IndexedRhino {
  readonly bridge: RhinoBridge;
  readonly models: Pick<RhinoModels, 'readRhinoPackage'>;
}

export function createRhinoIndexAdapter({ bridge, models }: IndexedRhino): IndexAdapter {
  return {
    app: 'rhino',
    extensions: ['3dm'],
    accepts: (path) => extname(path).toLowerCase() === '.3dm',
    isOccupied: isProgramOccupied,

    async connect(path, { allowBackground }) {
      const held = await bridge.documents.find(path);
      if (held.status === 'open' && !held.holder.instance.outdated) {
        return { ok: true, session: new RhinoLiveIndexSession(path, models, bridge) };
      }
      // The file can be indexed, but Rhino may have a newer state of the model.
      if (!allowBackground && (held.status === 'waiting' || held.status === 'unreachable')) {
        return { ok: false, error: held.message, waiting: true, isBusy: true };
      }
      return (await kindAt(path)) === 'file'
        ? { ok: true, session: new RhinoFileIndexSession(path, models, bridge) }
        : { ok: false, error: 'The file is not on this machine.', waiting: true };
    },
  };
}
