import { mkdir, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { upperPlan } from '../../../shared/cad/archicad/guids';
import type { ArchicadViewAnswer } from '../../../shared/cad/archicad/link';
import type { ViewDrawing } from '../../../shared/cad/plan';
import { isRecord } from '../../../shared/isRecord';
import { reasonOf } from '../../../shared/reasonOf';
import type { PlanFiles } from '../../cad/PlanFiles';
import { replaceFile } from '../../files/replaceFile';
import type { ArchicadHolder, ArchicadInstances, ArchicadJournals } from '../parts';
import { readingWaitsMessage } from '../waitTexts';
import { drawViewDatabase, makeWorksheetEditable } from './views';

export interface ViewRequest {
  readonly path: string;
  readonly databaseId: string;
  /** Lets Archicad draw the view anew first. */
  readonly rebuild: boolean;
  /** Reads it again though nothing seems to have changed. */
  readonly force: boolean;
}

interface KeptView {
  readonly revision: string | null;
  readonly view: ViewDrawing;
}

/** One view of a project, out of its Archicad or as it was drawn last. */
export async function answerViewRequest(
  { path, databaseId, rebuild, force }: ViewRequest,
  files: PlanFiles,
  parts: { readonly instances: ArchicadInstances; readonly journals: ArchicadJournals },
): Promise<ArchicadViewAnswer> {
  const file = join(files.folder(path), `db-${databaseId.replace(/[^\da-f-]/gi, '')}.json`);
  const revision = knownRevision(parts.journals.runningJournal(path)?.revision().revision);
  const kept = await readKeptView(file);
  if (kept && !rebuild && !force && revision !== null && revision === kept.revision) {
    return { ok: true, view: kept.view, cached: true };
  }
  const { projects } = parts.instances;
  try {
    const plan = await files.read(path);
    const listed = plan?.databases?.find((database) => database.databaseId === databaseId) ?? { databaseId };
    const draw = async ({ port, addon }: ArchicadHolder): Promise<ViewDrawing | null> => {
      if (!addon?.ok) return null;
      const view = await drawView(port, listed, rebuild);
      await projects.confirm(path, port);
      await mkdir(dirname(file), { recursive: true });
      await replaceFile(file, Buffer.from(JSON.stringify({ revision, view } satisfies KeptView)));
      return view;
    };
    const held = await projects.whileOpen(path, draw, 'high', 'drawing a view');
    if (held.status !== 'open') {
      if (kept) return lastDrawing(kept, readingWaitsMessage(held));
      return held.status === 'closed'
        ? failure('offline', 'The project is not open in Archicad, so this view cannot be read.')
        : failure('failed', readingWaitsMessage(held));
    }
    if (held.result) return { ok: true, view: held.result, cached: false };
    return failure(
      'addon',
      "Views other than floor plans need Dolva's Archicad plugin. Set it up in Settings → Plugins, then restart Archicad.",
    );
  } catch (error) {
    const reason = reasonOf(error);
    const message = `Archicad could not draw this view: ${reason}`;
    return kept ? lastDrawing(kept, message) : failure('failed', message);
  }
}

async function drawView(
  port: number,
  listed: Parameters<typeof drawViewDatabase>[1],
  rebuild: boolean,
): Promise<ViewDrawing> {
  const drawn = await drawViewDatabase(port, listed, rebuild);
  if (drawn.kind === 'Worksheet') return makeWorksheetEditable(port, drawn);
  // A view that was never opened has nothing to show until it is drawn anew.
  return rebuild || drawn.elements.length > 0 ? drawn : drawViewDatabase(port, listed, true);
}

/** Why it may be old is told with it. */
const lastDrawing = ({ view }: KeptView, reason: string): ArchicadViewAnswer => ({
  ok: true,
  view,
  cached: true,
  warning: `Showing this view as it was last read from Archicad. ${reason}`,
});

const failure = (code: 'offline' | 'addon' | 'failed', message: string): ArchicadViewAnswer => ({
  ok: false,
  code,
  message,
});

/** Before Archicad was asked, every start has the same revision, which says nothing about the project. */
const knownRevision = (revision: string | undefined): string | null =>
  revision === undefined || revision.startsWith('offline') ? null : revision;

async function readKeptView(file: string): Promise<KeptView | null> {
  try {
    const kept: unknown = JSON.parse(upperPlan(await readFile(file, 'utf8')));
    if (!isRecord(kept) || !isRecord(kept.view) || !Array.isArray(kept.view.elements)) return null;
    // Written above, and nowhere else.
    return kept as unknown as KeptView;
  } catch {
    return null;
  }
}
