import { followsProgram } from '../../../shared/cad/programs';
import { fileNameOf } from '../../kit/text';
import { type DocumentTab, EditorTabsStore, fileTabId, tabSets } from './EditorTabsStore';
import { type ReferencePlace, resolveReference } from './fileSearch';
import { focusDocument } from './focusDocument';
import { isHttpUrl, isOpenableTarget, type TabKind, tabKindForPath } from './tabKinds';

export interface FileTabOptions extends ReferencePlace {
  readonly title?: string;
  readonly kind?: TabKind;
  readonly data?: DocumentTab['data'];
  /** Whoever opens it goes on in it. */
  readonly takesKeyboard?: boolean;
}

/** Opens a file, a web address, or a file that the agent names by a part of its path. */
export function openFileTab(target: string, options: FileTabOptions = {}): void {
  if (target.trim() === '') return;
  const still = tabSets.current();
  void resolveReference(target, options).then((src) => {
    if (!still()) return;
    EditorTabsStore.getState().openTab(makeFileTab(src, options));
    if (options.takesKeyboard) requestAnimationFrame(focusDocumentUnlessTyping);
  });
}

/** Who has gone on to write meanwhile keeps the keyboard. */
function focusDocumentUnlessTyping(): void {
  if (!document.activeElement?.matches('input, textarea, [contenteditable]')) focusDocument();
}

export function makeFileTab(
  src: string,
  { title, kind = tabKindForPath(src), data }: Pick<FileTabOptions, 'title' | 'kind' | 'data'> = {},
): DocumentTab {
  return { id: fileTabId(src), title: title ?? titleOf(src, kind), kind, src, ...(data && { data }) };
}

function titleOf(src: string, kind: TabKind): string {
  if (kind !== 'url' || !isHttpUrl(src)) return fileNameOf(src);
  if (!URL.canParse(src)) return src;
  const { host, pathname } = new URL(src);
  return host.replace(/^www\./, '') + (pathname === '/' ? '' : pathname);
}

export interface ModelSelection {
  readonly model_name: string;
  readonly items: readonly { readonly id: string }[];
}

/** Opens a model with some of its elements selected. */
export function openModelSelection(path: string, { model_name, items }: ModelSelection): void {
  // Their editors select in the running CAD program.
  if (followsProgram(path)) openFileTab(path);
  else openFileTab(path, { title: model_name, kind: 'model', data: { select: items.map(({ id }) => id) } });
}

/** False when the text names nothing that can be opened; then nothing happens. */
export function openLinkIfFile(text: string): boolean {
  const openable = isOpenableTarget(text);
  if (openable) openFileTab(text);
  return openable;
}

export interface SubagentTabOptions {
  readonly chatId: string;
  readonly runId: string;
  readonly subagentId: string;
  readonly title: string;
}

/** Opens what a sub-agent did as a document of its own. */
export function openSubagentTab({ title, ...data }: SubagentTabOptions): void {
  const id = `subagent:${data.runId}:${data.subagentId}`;
  EditorTabsStore.getState().openTab({ id, title, kind: 'subagent', data });
}
