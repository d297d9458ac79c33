import { parseRevision } from '../../../shared/cad/revision';
import type { RhinoObject } from '../../../shared/cad/rhino/document';
import { fieldsOf } from '../../../shared/read';
import { ChangeFollower, type FollowerLink } from '../../cad/live/ChangeFollower';
import type { DocumentPages } from '../../cad/live/DocumentPages';
import type { DocumentChanges, Unread } from '../../cad/live/UnreadChanges';
import { BridgeError, isProgramOccupied } from '../../cad/requests/bridgeRequest';
import { rhinoCatalogOf, rhinoObjectsOf } from '../answers/document';
import { type RhinoBridge, type RhinoHolder, rhinoRequest } from '../bridge';
import { readRhinoChanges, rhinoRevision } from '../changes';
import type { RhinoFacts } from '../facts';
import type { RhinoModels } from '../models/models';

const TIMES = { quietMs: 80, longestMs: 1000, retryMs: 2000 };
const MAX_RECORDS = 2000;

export interface FollowerParts {
  readonly bridge: Pick<RhinoBridge, 'inRhino'>;
  readonly pages: DocumentPages;
  readonly models: Pick<RhinoModels, 'noteRhino3DChanges' | 'noteRhino3DViewer'>;
}

/** Updates the pages that show a document when it changes in Rhino. */
export class RhinoChangeFollower extends ChangeFollower<string> {
  constructor(
    private readonly file: string,
    facts: Pick<RhinoFacts, 'noteModelChanged'>,
    private readonly parts: FollowerParts,
    link: FollowerLink<string>,
  ) {
    super(link, {
      ...TIMES,
      isAway: (error) =>
        isProgramOccupied(error) ||
        (error instanceof BridgeError && ['unreachable', 'offline', 'lost'].includes(error.code)),
      note3dChanges: ({ changed, deleted }) => parts.models.noteRhino3DChanges(file, changed, deleted),
      onChanged: () => facts.noteModelChanged(file, 'rhino'),
    });
  }

  get reportedTo(): string | null {
    return this.unread.reportedTo;
  }

  protected async read(unread: Unread<string>): Promise<void> {
    const reach = { from: this.unread.patchedTo, to: this.unread.reportedTo };
    const known = await this.#complete(unread, parseRevision(reach.to)?.session);
    if (!known) {
      this.leaveToPages();
      return;
    }
    const { changed, deleted, tables } = known;
    const read = async (route: string, body: object) => {
      const options = { body: { document: this.file, ...body } };
      const ask = ({ port }: RhinoHolder) => rhinoRequest(port, 'POST', route, options);
      return fieldsOf(await this.parts.bridge.inRhino(this.file, ask, 'normal', 'reading what has changed'));
    };
    const objects: RhinoObject[] = [];
    for (let from = 0; from < changed.length; from += MAX_RECORDS) {
      const reply = await read('records', { ids: changed.slice(from, from + MAX_RECORDS) });
      objects.push(...rhinoObjectsOf(reply.objects));
    }
    const catalog = tables ? rhinoCatalogOf(await read('catalog', {})) : null;
    this.unread.notePatched(reach);
    // After the document was reopened, the same ids may belong to other objects.
    if (this.unread.patchedTo === reach.to) {
      this.parts.pages.push(this.file, 'MODELS_RHINO_PATCH', {
        objects,
        removed: deleted,
        reach,
        ...(catalog && { catalog }),
        has3d: changed.length + deleted.length > 0,
      });
    }
    this.link.onTried(null);
  }

  /**
   * Adds changes from Rhino's history if some weren't reported. Returns null if the history is incomplete.
   */
  async #complete(
    { since, ...reported }: Unread<string>,
    session: string | undefined,
  ): Promise<DocumentChanges<string> | null> {
    if (since === null) return reported;
    const history = await this.parts.bridge.inRhino(this.file, (holder) => readRhinoChanges(holder, since));
    if (!history || parseRevision(rhinoRevision(history))?.session !== session) return null;
    return this.withHistory(reported, history);
  }
}
