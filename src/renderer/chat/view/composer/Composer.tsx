import { type KeyboardEvent, type MouseEvent, useEffect } from 'react';
import type { PickedFile } from '../../../../shared/records/files';
import { useCommandCatalog } from '../../../app/commands/useCommandCatalog';
import { isInsideProjectRoot } from '../../../app/explorer/state/projectRoot';
import { cn } from '../../../kit/cn';
import { useTreeFileDrop } from '../attachments/treeFileDrop';
import { ActiveCommandChips } from '../slash/ActiveCommandChips';
import { SlashMenuPopover } from '../slash/SlashMenuPopover';
import { useSlashMenu } from '../slash/useSlashMenu';
import { useDictation } from '../voice/useDictation';
import { VoiceRecordingBar } from '../voice/VoiceRecordingBar';
import { ComposerAttachments } from './ComposerAttachments';
import { ComposerToolbar } from './ComposerToolbar';
import { type ComposerProps, canSend } from './composerProps';
import { copySelection } from './copySelection';
import { handleComposerPaste } from './handleComposerPaste';
import { MessageRegion } from './MessageRegion';
import { QueuedMessages } from './QueuedMessages';
import { useComposerRegion } from './useComposerRegion';
import { useExplorerDragOver } from './useExplorerDragOver';
import { WorkingAgents } from './WorkingAgents';

/** The message box, with the working agents and the queued messages above it. */
export function Composer(props: ComposerProps) {
  const catalog = useCommandCatalog();
  // The local agent has no commands when it uses a language model.
  const hint = catalog?.categories.length === 0 ? 'Write a message' : 'Type / to apply a flow';
  const { disabled = false, placeholder = hint } = props;
  const { element, region, empty, filePaths } = useComposerRegion(props, catalog);
  const menu = useSlashMenu({ region, catalog, disabled });
  const voice = useDictation(props);
  const speaking = voice.state !== 'idle';
  const drag = useExplorerDragOver();

  useEffect(() => {
    if (!speaking) return;
    return () => {
      // The hidden text field has lost the focus, and gets it back unless another element has it.
      if (document.activeElement === document.body) region.current?.focusEnd();
    };
  }, [speaking, region]);

  const addToText = (file: PickedFile) => {
    if (!disabled) region.current?.insertFile(file);
  };
  const addFiles = (files: readonly PickedFile[]) => {
    const outside = files.filter((file) => !isInsideProjectRoot(file.path));
    if (outside.length > 0) props.onAddPaths(outside);
    for (const file of files) if (!outside.includes(file)) addToText(file);
  };
  const root = useTreeFileDrop(addToText);
  /**
   * Returns a handler that also moves the focus back to the text, for buttons that disappear or change when
   * they are clicked.
   */
  const thenWrite =
    <Args extends readonly unknown[]>(act?: (...args: Args) => void) =>
    (...args: Args) => {
      act?.(...args);
      region.current?.focusEnd();
    };
  /** Moves the focus to the text when the user presses the mouse on an empty part of the box. */
  const focusText = (event: MouseEvent) => {
    const { target, currentTarget } = event;
    // React also passes on clicks in menus that open from the box.
    if (disabled || speaking || !(target instanceof Element) || !currentTarget.contains(target)) return;
    if (target.closest('button, a, input, [role=textbox]')) return;
    // Otherwise the browser would take the focus away from the text again.
    event.preventDefault();
    if (document.activeElement !== element.current) region.current?.focusEnd();
  };
  const pressed = (event: KeyboardEvent) => {
    if (menu.handleKey(event)) return;
    // An input method that is composing text needs the Enter key itself.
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
        running={props.running}
        onRemoveQueued={thenWrite(props.onRemoveQueued)}
        onEditQueued={thenWrite(props.onEditQueued)}
        onSteerQueued={thenWrite(props.onSteerQueued)}
      />
      <SlashMenuPopover menu={menu} side={props.menuBelow ? 'bottom' : 'top'}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard reaches the text itself. */}
        <div
          className={cn(
            'cursor-text rounded-2xl border border-track bg-field shadow-sm transition-[border-color] has-[[role=textbox]:focus]:border-accent/70',
            // Above the overlay of the pane.
            drag.over && 'relative z-30 border-accent ring-3 ring-accent/25',
          )}
          {...drag.handlers}
          onMouseDown={focusText}
        >
          <ActiveCommandChips
            ids={props.activeCommands ?? []}
            catalog={catalog}
            onRemove={disabled ? undefined : props.onRemoveActiveCommand}
          />
          <ComposerAttachments
            attachments={props.attachments}
            inText={filePaths}
            onRemove={thenWrite(props.onRemoveAttachment)}
          />
          {speaking && <VoiceRecordingBar voice={voice} canSend={!disabled && !props.sending} />}
          <div hidden={speaking}>
            <MessageRegion
              ref={element}
              placeholder={placeholder}
              empty={empty}
              disabled={disabled}
              aria-autocomplete="list"
              aria-controls={menu.open ? menu.listId : undefined}
              aria-activedescendant={menu.active && menu.optionId(menu.active.command.id)}
              onInput={() => {
                region.current?.sync();
                menu.refresh();
              }}
              onKeyDown={pressed}
              onCopy={copySelection}
              onCut={copySelection}
              onPaste={(event) =>
                handleComposerPaste(event, {
                  paste: (text) => region.current?.paste(text),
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
              onDictate={() => void voice.start()}
            />
          </div>
        </div>
      </SlashMenuPopover>
    </div>
  );
}
