import { archicadChange } from './archicadChange';
import { archicadDrag } from './archicadDrag';
import { archicadEdit } from './archicadEdit';
import { archicadAnswers, archicadOpening } from './archicadEditor';
import { archicadPlan } from './archicadPlan';
import { listing, scrolling } from './explorer';
import type { Figure } from './figure';
import { file } from './file';
import { journal } from './journal';
import { look } from './look';
import { indexBuild, indexChange, indexQuery } from './modelIndex';
import { modelView } from './modelView';
import { pdf } from './pdf';
import { plan } from './plan';
import { planScene } from './planScene';
import { request } from './request';
import { revitChange } from './revitChange';
import { revitPlan } from './revitPlan';
import { rhinoChange } from './rhinoChange';
import { rhinoFile } from './rhinoFile';
import { start } from './start';
import { terminal } from './terminal';

export const FIGURES: readonly Figure[] = [
  start,
  request,
  file,
  terminal,
  pdf,
  listing,
  scrolling,
  journal,
  archicadPlan,
  archicadEdit,
  archicadChange,
  revitPlan,
  revitChange,
  rhinoChange,
  planScene,
  plan,
  modelView,
  archicadDrag,
  archicadOpening,
  archicadAnswers,
  look,
  indexBuild,
  indexChange,
  indexQuery,
  rhinoFile,
];

/** Prints a row a figure; answers whether each ratio holds. */
export async function runFigures(wanted: readonly string[]): Promise<boolean> {
  let allHold = true;
  for (const figure of FIGURES) {
    if (wanted.length > 0 && !wanted.some((word) => figure.name.toLowerCase().includes(word.toLowerCase())))
      continue;
    const { ours, plain } = await figure.measure();
    const ratio = ours / plain;
    const holds = figure.atMost === null || ratio <= figure.atMost;
    allHold &&= holds;
    const limit = figure.atMost === null ? '' : ` (at most ${figure.atMost}${holds ? '' : ': TOO SLOW'})`;
    console.log(
      `${ratio.toFixed(2)} ×${limit}  ${figure.name}: ${show(ours)}; ${figure.baseline}: ${show(plain)}`,
    );
  }
  return allHold;
}

const show = (time: number): string => `${time.toFixed(time < 10 ? 2 : 0)} ms`;
