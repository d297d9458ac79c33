import { X } from 'lucide-react';
import { type FormEvent, type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { useRevit, useRevitTools } from '../editorContext';
import { RevitLayoutStore } from '../uiPrefs';

interface ToolCardProps {
  readonly title: string;
  readonly children: ReactNode;
}

/**
 * Dialog of the running tool, shown over the view. OK is passed to the tool, and closing the dialog ends the
 * tool.
 */
export function ToolCard({ title, children }: ToolCardProps) {
  const tools = useRevitTools();
  const card = useRef<HTMLFormElement>(null);
  // Allows typing right away after starting the tool with its keyboard shortcut.
  useEffect(() => card.current?.querySelector('input')?.focus(), []);
  // In a narrow window, the dock would cover half of the dialog.
  useEffect(() => {
    const { isNarrow, openWhileNarrow, toggleDock } = RevitLayoutStore.getState();
    if (isNarrow && openWhileNarrow) toggleDock();
  }, []);
  function submit(event: FormEvent): void {
    event.preventDefault();
    tools.ok();
  }
  /** Keeps Tab for moving between the fields. Otherwise the drawing tool would handle it. */
  function keepTab(event: KeyboardEvent): void {
    if (event.key === 'Tab') event.stopPropagation();
  }
  return (
    <form
      ref={card}
      role="dialog"
      aria-label={title}
      onSubmit={submit}
      onKeyDown={keepTab}
      className="absolute top-3 right-3 z-10 flex max-h-[calc(100%-1.5rem)] max-w-[calc(100%-1.5rem)] flex-col overflow-y-auto rounded-lg border border-line bg-raised text-sm shadow-lg"
    >
      <div className="flex items-center justify-between border-line border-b py-1 pr-1 pl-3">
        <span className="font-medium">{title}</span>
        <GlassButton
          variant="ghost"
          size="icon"
          className="size-6"
          title="Close (Esc)"
          aria-label="Close"
          onClick={() => tools.stop('exit')}
        >
          <X aria-hidden="true" />
        </GlassButton>
      </div>
      {children}
    </form>
  );
}

interface FooterProps {
  /** Note beside the OK button. */
  readonly children: ReactNode;
}

export function ToolCardFooter({ children }: FooterProps) {
  const isSending = useRevit(({ toolUi }) => toolUi?.phase === 'sending');
  return (
    <div className="flex items-center gap-3 border-line border-t px-3 py-2">
      <p className="w-0 flex-1 text-ink-3 text-xs">{children}</p>
      <GlassButton type="submit" size="sm" variant="primary" disabled={isSending}>
        OK
      </GlassButton>
    </div>
  );
}
