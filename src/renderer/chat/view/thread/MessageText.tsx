import { Fragment, type ReactNode } from 'react';
import type { MessageAttachment } from '../../../../shared/protocol/frames';
import { CommandIcon } from '../../../app/commands/CommandIcon';
import { useCommandCatalog } from '../../../app/commands/useCommandCatalog';
import { FileIcon } from '../../../kit/fileIcons/FileIcon';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import { openAttachment } from '../attachments/openAttachment';
import { TEXT_CHIP } from '../attachments/textChip';
import { findCatalogCommand } from '../slash/matchCommands';
import { splitMentions, type TextPiece } from './mentions';

const NO_FILES: readonly MessageAttachment[] = [];

export interface MessageTextProps {
  readonly text: string;
  /** Attached files whose paths appear in the text. */
  readonly files?: readonly MessageAttachment[];
}

/** Shows the text of a message, with its files and commands as chips. */
export function MessageText({ text, files = NO_FILES }: MessageTextProps) {
  const catalog = useCommandCatalog();
  const pieces = splitMentions(text, files, (id) => findCatalogCommand(catalog, id)?.command ?? null);
  // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text keep their order.
  return pieces.map((piece, index) => <Fragment key={index}>{pieceView(piece)}</Fragment>);
}

function pieceView(piece: TextPiece): ReactNode {
  switch (piece.kind) {
    case 'text':
      return piece.text;
    case 'file':
      return (
        <button
          type="button"
          title={piece.file.local_path}
          className={`${TEXT_CHIP} max-w-full hover:bg-pressed`}
          onClick={() => openAttachment(piece.file)}
        >
          <FileIcon filename={piece.file.name} attachmentKind={piece.file.kind} />
          <span {...contentLanguage} className="truncate">
            {piece.file.name}
          </span>
        </button>
      );
    case 'command':
      return (
        <span title={piece.command.description} className={`${TEXT_CHIP} max-w-full`}>
          <CommandIcon name={piece.command.icon} className="shrink-0 text-ink-3" />
          <span {...contentLanguage} className="truncate">
            {piece.command.title}
          </span>
        </span>
      );
  }
}
