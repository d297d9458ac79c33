import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { CommandCatalog } from '../../../../shared/protocol/rest';
import { isFileAttachment } from '../../client/session/composer/attachments';
import { ComposerRegion } from './ComposerRegion';
import { fileOfChip } from './chips';
import type { ComposerProps } from './composerProps';
import { type RegionContent, TOOL_IDS } from './serializeComposer';

const sameList = (a: readonly string[], b: readonly string[]) => a.join('\n') === b.join('\n');

/** Reports what an edit has changed. A file is attached to the message as long as its chip is in the text. */
function reportChanges(props: ComposerProps, content: RegionContent, before: RegionContent): void {
  for (const path of before.filePaths) {
    if (content.filePaths.includes(path)) continue;
    const attachment = props.attachments.find(
      (candidate) => isFileAttachment(candidate) && candidate.local_path === path,
    );
    if (attachment) props.onRemoveAttachment(attachment.id || path);
  }
  const added = content.filePaths.filter((path) => !before.filePaths.includes(path));
  if (added.length > 0) props.onAddPaths(added.flatMap((path) => fileOfChip(path) ?? []));
  if (!sameList(content.commands, props.commands)) props.onCommandsChange(content.commands);
  if (content.text !== props.draft) props.onDraftChange(content.text);
  if (TOOL_IDS.some((tool) => content.tools[tool] !== props.tools[tool])) props.onToolsChange(content.tools);
}

export interface ComposerRegionView {
  readonly element: RefObject<HTMLDivElement | null>;
  readonly region: RefObject<ComposerRegion | null>;
  /** Whether there is neither text nor a selected tool. */
  readonly empty: boolean;
  /** Paths of the files in the text. */
  readonly filePaths: readonly string[];
}

export function useComposerRegion(props: ComposerProps, catalog: CommandCatalog | null): ComposerRegionView {
  const element = useRef<HTMLDivElement>(null);
  const region = useRef<ComposerRegion>(null);
  const latest = useRef(props);
  latest.current = props;
  const [shown, setShown] = useState<Pick<ComposerRegionView, 'empty' | 'filePaths'>>({
    empty: props.draft === '',
    filePaths: [],
  });

  const changed = useCallback((content: RegionContent, before: RegionContent) => {
    setShown((current) => {
      const empty = content.text === '' && !TOOL_IDS.some((tool) => content.tools[tool]);
      const same = empty === current.empty && sameList(content.filePaths, current.filePaths);
      return same ? current : { empty, filePaths: content.filePaths };
    });
    reportChanges(latest.current, content, before);
  }, []);

  useLayoutEffect(() => {
    const box = element.current;
    if (!box) return;
    const made = new ComposerRegion(box, changed);
    region.current = made;
    document.addEventListener('selectionchange', made.followSelection);
    box.addEventListener('focus', made.restoreCaret);
    // The browser reports a new caret later, when another element may have the focus.
    box.addEventListener('blur', made.followSelection);
    return () => {
      document.removeEventListener('selectionchange', made.followSelection);
      box.removeEventListener('focus', made.restoreCaret);
      box.removeEventListener('blur', made.followSelection);
    };
  }, [changed]);

  const { draft, commands, tools } = props;
  // biome-ignore lint/correctness/useExhaustiveDependencies: these values may have been changed elsewhere.
  useLayoutEffect(() => {
    // React can't render the chips during its own update. A microtask still runs before the browser paints.
    queueMicrotask(() => {
      const { draft: text, ...content } = latest.current;
      region.current?.applyDraft({ text, ...content }, catalog);
    });
  }, [draft, commands, tools, catalog]);

  useEffect(() => {
    if (props.autoFocus && !isBusyElsewhere()) region.current?.focusEnd();
  }, [props.autoFocus]);

  return { element, region, ...shown };
}

/**
 * Whether the user is working elsewhere in the window. Chats may load seconds after their folder, and the
 * user may be renaming a file by then.
 */
function isBusyElsewhere(): boolean {
  const places = '[aria-label=Explorer], [aria-label=Editor], [role=menu][data-state=open]';
  return document.activeElement?.closest(places) != null;
}
