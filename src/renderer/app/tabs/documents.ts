import { toast } from 'sonner';
import { followsProgram } from '../../../shared/cad/programs';
import { fileNameOf } from '../../kit/text/text';
import { kindOnDisk } from '../files/kindOnDisk';
import { showInFolder } from '../files/showInFolder';
import { type DocumentTab, EditorTabsStore, fileTabId, tabSets } from './EditorTabsStore';
import { type ReferencePlace, resolveReference } from './fileSearch';
import { focusDocument } from './focusDocument';
import { isHttpUrl, isOpenableTarget, isWindowAddress, type TabKind, tabKindForPath } from './tabKinds';
import { cleanTarget } from './targets';

export interface FileTabOptions extends ReferencePlace {
  readonly title?: string;
  readonly kind?: TabKind;
  readonly data?: DocumentTab['data'];
  /** Whether the document receives the keyboard focus. */
  readonly takesKeyboard?: boolean;
}

/** Opens a file or URL. The file may be named by a part of its path, as agents do. */
export function openFileTab(target: string, options: FileTabOptions = {}): void {
  if (target.trim() === '') return;
  const still = tabSets.current();
  void resolveReference(target, options).then(({ path: src, isGuess }) => {
    if (!still()) return;
    if (isGuess) {
      toast.message(`“${cleanTarget(target)}” was not found`, { description: `Opened ${src} instead.` });
    }
    EditorTabsStore.getState().openTab(makeFileTab(src, options));
    if (options.takesKeyboard) requestAnimationFrame(focusDocumentUnlessTyping);
  });
}

/** Opens an address that a web page or a link of this window wants to show apart. */
export function openAddressTab(address: string): void {
  // Files keep their viewers. Anything from the web needs the cookies of the browser.
  if (/^file:/i.test(address)) openFileTab(address);
  else EditorTabsStore.getState().openTab(makeFileTab(address, { kind: 'url' }));
}

/** Focuses the document, unless the user has started typing elsewhere. */
function focusDocumentUnlessTyping(): void {
  if (!document.activeElement?.matches('input, textarea, [contenteditable]')) focusDocument();
}

export function makeFileTab(
  src: string,
  { title, kind = tabKindForPath(src), data }: Pick<FileTabOptions, 'title' | 'kind' | 'data'> = {},
): DocumentTab {
  // The new object shows the tab of a web page that its link was clicked again.
  const input = data ?? (kind === 'url' ? {} : undefined);
  return { id: fileTabId(src), title: title ?? titleOf(src, kind), kind, src, ...(input && { data: input }) };
}

function titleOf(src: string, kind: TabKind): string {
  if (isWindowAddress(src)) return 'Web page';
  if (kind !== 'url' || !isHttpUrl(src)) return fileNameOf(src);
  if (!URL.canParse(src)) return src;
  const { host, pathname } = new URL(src);
  return host.replace(/^www\./, '') + (pathname === '/' ? '' : pathname);
}

export interface ModelSelection {
  readonly model_name: string;
  readonly items: readonly { readonly id: string }[];
}

/** Opens a model and selects some of its elements. */
export function openModelSelection(path: string, { model_name, items }: ModelSelection): void {
  // The editors of these files take the selection from the running CAD program.
  if (followsProgram(path)) openFileTab(path);
  else openFileTab(path, { title: model_name, kind: 'model', data: { select: items.map(({ id }) => id) } });
}

/**
 * Opens the target of a link: a folder in the file manager, anything else in a tab. A link such as
 * "brief.pdf#page=3" opens the page, and other endings such as "#heading" are ignored. Returns false and does
 * nothing if it can't be opened.
 */
export function openLinkIfFile(text: string): boolean {
  const [, file = text, ending = ''] = (isHttpUrl(text) ? null : /^(.+)#([^#/\\]*)$/s.exec(text)) ?? [];
  if (!isOpenableTarget(text) && !isOpenableTarget(file)) return false;
  const still = tabSets.current();
  void (async () => {
    // The name of a file may contain "#".
    const target = file === text || (await isExistingFile(text)) ? text : file;
    const kind = await kindOnDisk(target);
    if (!still()) return;
    if (kind === 'folder') return showInFolder(target);
    const [, page] = /(?:^|&)page=(\d+)/i.exec(ending) ?? [];
    const hasPage = target === file && page !== undefined && tabKindForPath(file) === 'pdf';
    openFileTab(target, hasPage ? { data: { page: Number(page) } } : {});
  })();
  return true;
}

async function isExistingFile(reference: string): Promise<boolean> {
  const { path, isGuess } = await resolveReference(reference);
  return !isGuess && (await kindOnDisk(path)) !== null;
}

export interface SubagentTabOptions {
  readonly chatId: string;
  readonly runId: string;
  readonly subagentId: string;
  readonly title: string;
}

/** Opens the work of a sub-agent in a tab. */
export function openSubagentTab({ title, ...data }: SubagentTabOptions): void {
  const id = `subagent:${data.runId}:${data.subagentId}`;
  EditorTabsStore.getState().openTab({ id, title, kind: 'subagent', data });
}
