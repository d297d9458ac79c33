import { mkdir, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { reasonOf } from '../../../node/reasonOf';
import type { ArchicadViewAnswer } from '../../../shared/cad/archicad/link';
import type { ViewDrawing } from '../../../shared/cad/plan';
import { isRecord } from '../../../shared/isRecord';
import type { PlanFiles } from '../../cad/files/PlanFiles';
import { replaceFile } from '../../files/replaceFile';
import type { ArchicadHolder, ArchicadInstances } from '../instances';
import type { ArchicadJournals } from '../journal/journals';
import { readingWaitsMessage } from '../waitTexts';
import { drawViewDatabase, makeWorksheetEditable } from './views';

export interface ViewRequest {
  readonly path: string;
  readonly databaseId: string;
  /** Whether Archicad has to redraw the view first. */
  readonly rebuild: boolean;
  /** Whether to read the view again even if nothing seems to have changed. */
  readonly force: boolean;
}

interface KeptView {
  readonly revision: string | null;
  readonly view: ViewDrawing;
}

/** Returns one view of a project, either from Archicad or as it was last drawn. */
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
  // A view that was never opened in Archicad is empty until it is redrawn.
  return rebuild || drawn.elements.length > 0 ? drawn : drawViewDatabase(port, listed, true);
}

/** Returns the last drawing, together with the reason why it may be out of date. */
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

/**
 * Returns null for the revision of an offline journal. It is the same after every start, so it says nothing
 * about the project.
 */
const knownRevision = (revision: string | undefined): string | null =>
  revision === undefined || revision.startsWith('offline') ? null : revision;

async function readKeptView(file: string): Promise<KeptView | null> {
  try {
    const kept: unknown = JSON.parse(await readFile(file, 'utf8'));
    if (!isRecord(kept) || !isRecord(kept.view) || !Array.isArray(kept.view.elements)) return null;
    // The cast is safe, because only the function above writes this file.
    return kept as unknown as KeptView;
  } catch {
    return null;
  }
}
