import type { KeyboardEvent } from 'react';
import type { PickedFile } from '../../../../shared/records/files';
import { isFileAttachment } from '../../client/session/attachments';
import { AttachmentChip } from '../attachments/AttachmentChip';
import { openAttachment } from '../attachments/openAttachment';
import { isInsideProjectRoot } from '../attachments/pickedFiles';
import { ComposerToolbar } from './ComposerToolbar';
import { type ComposerProps, canSend } from './composerProps';
import { handleComposerPaste } from './handleComposerPaste';
import { MessageRegion } from './MessageRegion';
import { QueuedMessages } from './QueuedMessages';
import { useComposerRegion } from './useComposerRegion';
import { useTreeFileDrop } from './useTreeFileDrop';
import { WorkingAgents } from './WorkingAgents';

/** The message box with what waits above it. */
export function Composer(props: ComposerProps) {
  const { attachments, disabled = false, placeholder = 'Message Dolva' } = props;
  const { element, region, empty, filePaths } = useComposerRegion(props);
  const chips = attachments.filter(
    (attachment) => !isFileAttachment(attachment) || !filePaths.includes(attachment.local_path),
  );

  const addToText = (file: PickedFile) => {
    if (disabled) return;
    region.current?.insertFileChip(file);
    // It travels with the message as well, where only its chip shows.
    props.onAddPaths([file]);
  };
  const addFiles = (files: readonly PickedFile[]) => {
    const outside = files.filter((file) => !isInsideProjectRoot(file.path));
    if (outside.length > 0) props.onAddPaths(outside);
    for (const file of files) if (!outside.includes(file)) addToText(file);
  };
  const root = useTreeFileDrop(addToText);
  /** For buttons that go away or change with what they do: the person writes on. */
  const thenWrite =
    <Args extends readonly unknown[]>(act?: (...args: Args) => void) =>
    (...args: Args) => {
      act?.(...args);
      region.current?.focusEnd();
    };
  const pressed = (event: KeyboardEvent) => {
    // While an input method composes, Enter belongs to it.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    if (event.shiftKey) region.current?.insertLineBreak();
    else if (canSend(props)) props.onSubmit();
  };

  return (
    <div ref={root} data-composer className="@container flex flex-col gap-2">
      <WorkingAgents agents={props.workers ?? []} />
      <QueuedMessages
        queue={props.queue}
        onRemoveQueued={thenWrite(props.onRemoveQueued)}
        onEditQueued={thenWrite(props.onEditQueued)}
        onSteerQueued={thenWrite(props.onSteerQueued)}
      />
      <div className="rounded-2xl border border-line-strong bg-field shadow-sm transition-[border-color] has-[[role=textbox]:focus]:border-accent/70">
        {chips.length > 0 && (
          <div className="flex flex-wrap gap-1.5 px-2.5 pt-2.5">
            {chips.map((attachment) => (
              <AttachmentChip
                key={attachment.id}
                attachment={attachment}
                onOpen={() => openAttachment(attachment)}
                onRemove={thenWrite(() => props.onRemoveAttachment(attachment.id))}
              />
            ))}
          </div>
        )}
        <MessageRegion
          ref={element}
          placeholder={empty ? placeholder : undefined}
          disabled={disabled}
          onInput={() => region.current?.sync()}
          onKeyDown={pressed}
          onPaste={(event) =>
            handleComposerPaste(event, {
              insertText: (text) => region.current?.insertText(text),
              addFiles,
            })
          }
        />
        <ComposerToolbar
          {...props}
          onSubmit={thenWrite(props.onSubmit)}
          onCancel={thenWrite(props.onCancel)}
          onAddFiles={(files) => {
            addFiles(files);
            region.current?.element.focus();
          }}
        />
      </div>
    </div>
  );
}
