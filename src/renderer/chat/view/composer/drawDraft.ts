import type { ToolSwitches } from '../../../../shared/protocol/frames';
import type { CommandCatalog, CommandItem } from '../../../../shared/protocol/rest';
import { textBlocks } from '../../../kit/text/textBlocks';
import { isFileAttachment, pickedFileOf } from '../../client/session/composer/attachments';
import type { ComposerAttachment } from '../../client/sessionTypes';
import { findCatalogCommand } from '../slash/matchCommands';
import { TOOLS_CATEGORY } from '../slash/tools';
import { splitMentions } from '../thread/mentions';
import { makeCommandChip, makeFileChip } from './chips';

/** A message that has not been sent yet. */
export interface Draft {
  readonly text: string;
  readonly attachments: readonly ComposerAttachment[];
  readonly commands: readonly string[];
  readonly tools: ToolSwitches;
}

/**
 * Returns the content of the region for a draft. The text doesn't contain the positions of the tools, so they
 * come first.
 */
export function drawDraft(draft: Draft, catalog: CommandCatalog | null): readonly (Node | string)[] {
  const tools = TOOLS_CATEGORY.items.filter(({ id }) => draft.tools[id]);
  const commandOf = (id: string): CommandItem | null => {
    if (!draft.commands.includes(id)) return null;
    // The catalog may load after the draft, or no longer contain the command.
    return findCatalogCommand(catalog, id)?.command ?? { id, title: `/${id}`, description: '', icon: '' };
  };
  const pieces = splitMentions(draft.text, draft.attachments.filter(isFileAttachment), commandOf);
  return [
    ...tools.flatMap((tool) => [makeCommandChip(tool, 'tool'), ' ']),
    ...pieces.flatMap((piece): readonly (Node | string)[] | Node => {
      // After a key, the browser only measures the changed text node again.
      if (piece.kind === 'text') return textBlocks(piece.text);
      return piece.kind === 'file'
        ? makeFileChip(pickedFileOf(piece.file))
        : makeCommandChip(piece.command, 'command');
    }),
  ];
}
