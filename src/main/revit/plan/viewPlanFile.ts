import { readFile } from 'node:fs/promises';
import { reasonOf } from '../../../node/reasonOf';
import type { PlanStory } from '../../../shared/cad/plan';
import type {
  RevitViewPlan,
  RevitViewPlanContent,
  RevitViewPlanRequest,
} from '../../../shared/cad/revit/link';
import { isRecord } from '../../../shared/isRecord';
import { numberOr } from '../../../shared/read';
import { BridgeError } from '../../cad/requests/bridgeRequest';
import { revitBusyMessage } from '../bridge';
import { writeFileAtomic } from '../cache';
import type { LevelReading } from './readLevel';
import { viewScaleAndSheet } from './stories';
import { rounded } from './values';

export type NoViewPlan = Exclude<RevitViewPlan, { readonly status: 'ready' }>;

/** Version of the file format. Files in an older format are used only if Revit can't be asked. */
export const VIEW_PLAN_FORMAT = 2;

export interface ViewPlanFile extends RevitViewPlanContent {
  readonly format: number;
}

/** Returns null for a missing or incomplete file. */
export async function readViewPlan(file: string): Promise<ViewPlanFile | null> {
  try {
    const view: unknown = JSON.parse(await readFile(file, 'utf8'));
    if (!isRecord(view) || !Array.isArray(view.elements)) return null;
    const { kind = 'ceiling', scale = null, sheet = null } = view;
    // The cast is safe, because only `writeViewPlan` writes these files. Older formats lack the fields that
    // get defaults here.
    return {
      ...view,
      kind,
      scale,
      sheet,
      format: numberOr(view.format, 1),
    } as unknown as ViewPlanFile;
  } catch {
    return null;
  }
}

export function writeViewPlan(file: string, view: RevitViewPlanContent): Promise<void> {
  const written = { ...view, writtenAt: new Date().toISOString(), format: VIEW_PLAN_FORMAT };
  return writeFileAtomic(file, JSON.stringify(written));
}

export const readyViewPlan = (
  {
    levelId,
    story,
    viewId,
    viewName,
    kind,
    cutHeight,
    scale,
    sheet,
    revision,
    elements,
  }: RevitViewPlanContent,
  source: 'cache' | 'read',
): Extract<RevitViewPlan, { readonly status: 'ready' }> => ({
  status: 'ready',
  story,
  levelId,
  viewId,
  viewName,
  kind,
  cutHeight,
  scale,
  sheet,
  elements,
  revision,
  source,
});

/** Returns the view that Revit has read, or the reason why it isn't the requested one. */
export function viewPlanOf(
  { headers, elements, revision }: LevelReading,
  { index: story, revitId: levelId = 0, name }: PlanStory,
  { kind, viewId }: RevitViewPlanRequest,
): RevitViewPlanContent | NoViewPlan {
  const header = headers.find(({ id }) => id === levelId) ?? headers[0];
  const isOther = kind === 'ceiling' && header?.viewKind !== null && header?.viewKind !== 'ceiling';
  if (typeof header?.viewId !== 'number' || isOther) {
    const wanted = kind === 'ceiling' ? 'reflected ceiling plan' : 'such floor plan';
    return { status: 'none', message: `${name} has no ${wanted} in Revit.` };
  }
  if (kind === 'floor' && viewId !== null && header.viewId !== viewId) {
    const working = header.viewName ?? header.viewId;
    const message = `This Revit bridge reads ${name} only through its working view "${working}" (reading other floor plans needs Phase 5).`;
    return { status: 'failed', message };
  }
  const { cutZ, projectElevation, elevation } = header;
  const { viewScale = null, viewSheet = null } = viewScaleAndSheet(header);
  return {
    levelId,
    story,
    viewId: header.viewId,
    viewName: header.viewName,
    kind,
    cutHeight: cutZ === null ? null : rounded(cutZ - (projectElevation ?? elevation)),
    scale: viewScale,
    sheet: viewSheet,
    revision,
    elements: elements.filter((element) => element.story === story),
  };
}

export function viewPlanFailure(error: unknown, kind: RevitViewPlanRequest['kind']): NoViewPlan {
  const message = reasonOf(error);
  const isCeiling = kind === 'ceiling';
  if (error instanceof BridgeError) {
    if (error.code === 'busy') return { status: 'busy', message: `${revitBusyMessage(error)}.` };
    if (error.status === 400 || error.status === 404) {
      const lacks = isCeiling
        ? 'reflected ceiling plans (it needs Phase 4)'
        : 'this floor plan on its own (it needs Phase 5)';
      return { status: 'failed', message: `This Revit bridge cannot read ${lacks}: ${message}` };
    }
  }
  const plan = isCeiling ? 'ceiling plan' : 'floor plan';
  return { status: 'failed', message: `Could not read the ${plan} from Revit: ${message}` };
}
