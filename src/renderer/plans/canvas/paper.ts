import { cssColour, LIGHT_PAPER, parseCssColour } from '../draw/colours';
import type { PlanPaper } from '../planTypes';

const DARK_PAPER: PlanPaper = { rgb: [18 / 255, 18 / 255, 22 / 255], dark: true };

/** Returns the paper for the page's theme: white, or the page's background in the dark theme. */
export function paperOfPage(canvas: HTMLElement): PlanPaper {
  if (!document.documentElement.classList.contains('dark')) return LIGHT_PAPER;
  const rgb = parseCssColour(getComputedStyle(canvas).getPropertyValue('--canvas'));
  return rgb ? { rgb, dark: true } : DARK_PAPER;
}

export function isSamePaper(a: PlanPaper, b: PlanPaper): boolean {
  return a.dark === b.dark && cssColour(a.rgb) === cssColour(b.rgb);
}
