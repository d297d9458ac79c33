import { withUpperCasePlanGuids } from '../../../shared/cad/archicad/guids';
import type { PlanDocument } from '../../../shared/cad/plan';
import { isRecord } from '../../../shared/isRecord';
import type { ListedDrawing } from '../../../shared/records/look';
import type { PrepareResult } from '../../../shared/records/models';
import { shortened } from '../../../shared/shortened';
import { readFileBytes } from '../../app/files/fileBytes';
import { isHttpUrl, pathExtension } from '../../app/tabs/tabKinds';
import type { PlanStyleMaps } from '../../plans/planTypes';
import { planStyleMaps } from '../../plans/scene/planStyleMaps';
import type { PdfDocument } from '../../viewers/pdf/PdfDocument';
import { listArchicadDrawings, listRevitDrawings, readRevitViews } from './listDrawings';

const SHOWN_WARNINGS = 5;

/** The source of a drawing. */
export type DrawingSource =
  | { readonly kind: 'story'; readonly story: number }
  | { readonly kind: 'database'; readonly databaseId: string; readonly databaseKind: string }
  | {
      readonly kind: 'revit_plan';
      readonly story: number;
      readonly viewId: number;
      readonly plan: 'floor' | 'ceiling';
    }
  | { readonly kind: 'revit_picture'; readonly viewId: number }
  | { readonly kind: 'page'; readonly page: number };

export interface DrawingEntry extends ListedDrawing {
  readonly source: DrawingSource;
}

/** The floor plans of a project, as last read. */
export interface ProjectPlan {
  /** Path of the plan file. */
  readonly path: string;
  readonly document: PlanDocument;
  readonly maps: PlanStyleMaps;
}

/** All drawings of a file. */
export interface DrawingSet {
  readonly key: string;
  readonly path: string;
  readonly app: 'pdf' | 'archicad' | 'revit';
  readonly drawings: readonly DrawingEntry[];
  readonly warnings: readonly string[];
  /** Missing for a PDF. Replaced when Revit finishes another level. */
  plan?: ProjectPlan;
  readonly pdf?: PdfDocument;
  readonly release: () => void;
}

/**
 * The sets loaded last. Only one of each kind is kept, because an agent usually looks at one file at a time.
 * They are separate, so that a PDF stays open while another agent looks at a plan.
 */
const cachedSets: { pdf: DrawingSet | null; plan: DrawingSet | null } = { pdf: null, plan: null };

export function releaseDrawingSets(): void {
  cachedSets.pdf?.release();
  cachedSets.pdf = null;
  cachedSets.plan = null;
}

/**
 * Has the plan of a project read by its program, which may take minutes. Returns null for files that need no
 * preparation. Errors contain a message for the agent, as do those of `loadDrawingSet`.
 */
export async function prepareDrawings(path: string, refresh: boolean): Promise<PrepareResult | null> {
  const extension = pathExtension(path);
  if (extension === 'pdf') return null;
  const isOnWeb = isHttpUrl(path);
  if (extension !== 'pln' && extension !== 'rvt' && !(isOnWeb && extension === 'json')) {
    throw new Error(
      `A .${extension || '?'} file has no 2D drawings of its own; look at it with view "plan", "section" or "elevation", drawn from the 3D model.`,
    );
  }
  const prepared: PrepareResult = isOnWeb
    ? { status: 'ready', app: 'none', path }
    : await dolva.models.preparePlan(path, { force: refresh, ofAgent: true });
  if (prepared.status !== 'ready') throw new Error(prepared.message || 'The plan is not ready.');
  return prepared;
}

/** Loads the drawings of a prepared file. */
export async function loadDrawingSet(
  path: string,
  refresh: boolean,
  prepared: PrepareResult | null,
): Promise<DrawingSet> {
  if (prepared) {
    cachedSets.plan = await openPlan(path, refresh, prepared);
    return cachedSets.plan;
  }
  const set = await openPdf(path, refresh);
  if (set !== cachedSets.pdf) cachedSets.pdf?.release();
  cachedSets.pdf = set;
  return set;
}

async function signatureOf(path: string): Promise<string> {
  const stat = await dolva.fs.stat(path).catch(() => null);
  return stat?.exists ? `${stat.size}|${stat.mtimeMs ?? 0}` : '?';
}

async function openPdf(path: string, refresh: boolean): Promise<DrawingSet> {
  const key = `${path}|${await signatureOf(path)}`;
  if (cachedSets.pdf?.key === key && !refresh) return cachedSets.pdf;
  const closing = new AbortController();
  const { PdfDocument } = await import('../../viewers/pdf/PdfDocument');
  const pdf = await PdfDocument.open(path, closing.signal).catch((error) => {
    closing.abort();
    throw error;
  });
  // Damaged labels don't prevent looking at the pages.
  const labels = await pdf.labels().catch(() => null);
  const drawings = Array.from({ length: pdf.pageCount }, (_, at): DrawingEntry => {
    const page = at + 1;
    const label = labels?.[at]?.trim();
    return {
      id: `page:${page}`,
      kind: 'page',
      name: `Page ${page}`,
      // "3" always means the third page.
      ...(label && !/^\d+$/.test(label) && { ref: label }),
      drawn: 'picture',
      source: { kind: 'page', page },
    };
  });
  return { key, path, app: 'pdf', drawings, pdf, warnings: [], release: () => closing.abort() };
}

async function openPlan(path: string, refresh: boolean, prepared: PrepareResult): Promise<DrawingSet> {
  const key = [path, prepared.path, await signatureOf(prepared.path)].join('|');
  if (cachedSets.plan?.key === key && !refresh) return cachedSets.plan;

  const plan = await readPlan(prepared.path);
  const { document } = plan;
  const app = document.app === 'revit' || pathExtension(path) === 'rvt' ? 'revit' : 'archicad';
  const views = app === 'revit' ? await readRevitViews(path) : [];
  return {
    // An incomplete list isn't used again, because Revit may respond the next time.
    key: views ? key : '',
    path,
    app,
    plan,
    drawings: app === 'revit' ? listRevitDrawings(views ?? [], document) : listArchicadDrawings(document),
    warnings: [
      ...(prepared.warning ? [prepared.warning] : []),
      ...(views ? [] : ['Revit didn’t respond, so only the floor plans are listed.']),
      ...shortened(document.warnings ?? [], SHOWN_WARNINGS),
    ],
    release: () => {},
  };
}

export async function readPlan(path: string): Promise<ProjectPlan> {
  const text = new TextDecoder().decode(await readFileBytes(path));
  const content: unknown = JSON.parse(withUpperCasePlanGuids(text));
  if (!isPlanDocument(content)) throw new Error('The plan file is not in a form the viewer reads.');
  return { path, document: content, maps: planStyleMaps(content) };
}

/** Checks only the version, because the core writes these files itself. */
function isPlanDocument(content: unknown): content is PlanDocument {
  return isRecord(content) && content.version === 1 && Array.isArray(content.elements);
}
