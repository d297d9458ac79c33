import { X } from 'lucide-react';
import { type FormEvent, type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react';
import { GlassButton } from '../../../kit/GlassButton';
import { useRevit, useRevitTools } from '../editorContext';
import { RevitLayoutStore } from '../layoutStore';

interface ToolCardProps {
  readonly title: string;
  readonly children: ReactNode;
}

/** What the running tool asks for, over the view that it works in. OK goes to the tool, and closing it ends that. */
export function ToolCard({ title, children }: ToolCardProps) {
  const tools = useRevitTools();
  const card = useRef<HTMLFormElement>(null);
  // Whoever has started the tool by its letters goes on typing.
  useEffect(() => card.current?.querySelector('input')?.focus(), []);
  // In a narrow window the dock would lie over half of it.
  useEffect(() => {
    const { isNarrow, openWhileNarrow, toggleDock } = RevitLayoutStore.getState();
    if (isNarrow && openWhileNarrow) toggleDock();
  }, []);
  function submit(event: FormEvent): void {
    event.preventDefault();
    tools.ok();
  }
  /** Tab goes from field to field here, and not to the tool. */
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
      className="absolute top-3 right-3 z-10 flex max-h-[calc(100%-1.5rem)] flex-col overflow-y-auto rounded-lg border border-line bg-raised text-sm shadow-lg"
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
  /** A note beside the button. */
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
