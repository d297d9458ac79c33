import { archicadChange } from './archicadChange';
import { archicadDrag } from './archicadDrag';
import { archicadEdit } from './archicadEdit';
import { archicadAnswers, archicadOpening } from './archicadEditor';
import { archicadPlan } from './archicadPlan';
import { chatScrolling } from './chat';
import { listing, scrolling } from './explorer';
import type { Figure } from './figure';
import { file } from './file';
import { ifcFile, ifcPreview } from './ifcFile';
import { journal } from './journal';
import { look } from './look';
import { indexBuild, indexChange, indexQuery } from './modelIndex';
import { modelView } from './modelView';
import { nextModel } from './nextModel';
import { largePdf, pdf } from './pdf';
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
  largePdf,
  listing,
  scrolling,
  chatScrolling,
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
  nextModel,
  archicadDrag,
  archicadOpening,
  archicadAnswers,
  look,
  indexBuild,
  indexChange,
  indexQuery,
  rhinoFile,
  ifcFile,
  ifcPreview,
];

/**
 * Returns the names of the figures that contain one of the words. If a word matches no figure, it is returned
 * as unknown, together with all names.
 */
export function figuresFor(words: readonly string[]) {
  const names = FIGURES.map(({ name }) => name);
  const has = (name: string, word: string) => name.toLowerCase().includes(word.toLowerCase());
  const unknown = words.filter((word) => !names.some((name) => has(name, word)));
  const isWanted = (name: string) => words.length === 0 || words.some((word) => has(name, word));
  return { names: unknown.length > 0 ? names : names.filter(isWanted), unknown };
}

/** Measures a figure and prints the result. Returns whether the ratio is within its limit. */
export async function runFigure(name: string): Promise<boolean> {
  const figure = FIGURES.find((each) => each.name === name);
  if (!figure) throw new Error(`There is no figure "${name}"`);
  const { baseline, atMost } = figure;
  const { ours, plain } = await figure.measure();
  const ratio = ours / plain;
  const holds = atMost === null || ratio <= atMost;
  const limit = atMost === null ? '' : ` (at most ${atMost}${holds ? '' : ': TOO SLOW'})`;
  console.log(`${ratio.toFixed(2)} ×${limit}  ${name}: ${show(ours)}; ${baseline}: ${show(plain)}`);
  return holds;
}

const show = (time: number): string => `${time.toFixed(time < 10 ? 2 : 0)} ms`;
