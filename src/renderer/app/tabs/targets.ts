import { extensionOf } from '../../kit/text';
import { isAbsolutePath, pathOfFileAddress } from '../explorer/paths';

/** What the agent's texts, links and the explorer name: files and web addresses. */

const DOCUMENT_EXTENSIONS = new Set(
  [
    'pdf xlsx xls xlsm csv tsv docx zip txt json xml yaml yml log py js ts md markdown mdx html htm xhtml',
    'ifc ifczip 3dm glb gltf obj fbx stl blend dxf dwg dwt rvt rfa rte rft nwd nwc nwf pln pla tpl',
    'png jpg jpeg gif webp bmp svg',
  ].flatMap((extensions) => extensions.split(' ')),
);

/** What a system starts, rather than shows, when it is asked to open it. */
const PROGRAM_EXTENSIONS = new Set(
  [
    'exe com bat cmd ps1 psm1 msi msix scr pif cpl hta vbs vbe js jse mjs cjs wsf wsh jar lnk reg',
    'app command tool workflow scpt pkg sh bash zsh csh fish desktop appimage run deb rpm py pyw rb pl',
  ].flatMap((extensions) => extensions.split(' ')),
);

export function isWebAddress(text: string): boolean {
  return /^https?:\/\//i.test(text);
}

/** Absolute, or beginning in the user's home folder. */
export function isWholePath(text: string): boolean {
  return isAbsolutePath(text) || /^~[/\\]/.test(text);
}

export function isProgram(path: string): boolean {
  return PROGRAM_EXTENSIONS.has(extensionOf(path));
}

export function isOpenableTarget(text: string): boolean {
  const target = text.trim();
  return (
    isWebAddress(target) ||
    isWholePath(target) ||
    /^file:\/\//i.test(target) ||
    (!/^[a-z][a-z\d+.-]+:/i.test(target) && DOCUMENT_EXTENSIONS.has(extensionOf(target)))
  );
}

/**
 * A name out of running text, without the marks that stand around it. A closing bracket stays where its
 * partner is part of the name, as in "Plan (alt)".
 */
export function cleanTarget(text: string): string {
  let target = text.trim();
  if (/^file:\/\//i.test(target)) target = pathOfFileAddress(target);
  target = target.replace(/^[`'"<([]+/, '');
  for (;;) {
    const last = target.at(-1) ?? '';
    const partner = { ')': '(', ']': '[' }[last];
    const paired = partner !== undefined && target.split(partner).length >= target.split(last).length;
    if (paired || !/[`'">)\],.;:]/.test(last)) return target;
    target = target.slice(0, -1);
  }
}
