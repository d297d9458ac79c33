import { useEffect, useState } from 'react';
import { readArchicad } from '../../archicadReads';
import { ChevronDownIcon } from '../../chrome/icons/controls';
import { PublisherSetIcon, PublishScopeIcon, UpIcon } from '../../chrome/icons/views';
import { commandContext, commandState } from '../../commands/availability';
import { type CommandId, commandOf } from '../../commands/table';
import { useArchicad, useArchicadSelector } from '../../editorContext';
import type { NavigatorMapId } from '../../editorTypes';
import { Band } from './Band';
import { NavigatorTool } from './NavigatorToolbar';

/**
 * Publishing is only possible in Archicad. The components in this file show what users expect here, as
 * disabled buttons.
 */

const UNNAMED = 'Publisher Set';

/** Returns the name of the first publisher set that Archicad lists. */
export function usePublisherSetName(map: NavigatorMapId): string {
  const { src } = useArchicad();
  const [name, setName] = useState(UNNAMED);
  const isShown = map === 'PublisherSets';
  useEffect(() => {
    if (!isShown) return;
    let isCurrent = true;
    void readArchicad(src, 'GetPublisherSetNames', {}, true).then((answer) => {
      const names = answer?.publisherSetNames;
      const first: unknown = Array.isArray(names) ? names[0] : undefined;
      if (isCurrent && typeof first === 'string') setName(first);
    });
    return () => {
      isCurrent = false;
    };
  }, [src, isShown]);
  return name;
}

export function PublisherSetBar({ name }: { readonly name: string }) {
  return (
    <div className="flex shrink-0 items-center gap-1 px-2 pt-1.5">
      <NavigatorTool entry={{ command: { ...commandOf('nav.publisherUp'), icon: UpIcon } }} />
      <LaterButton id="nav.publisherSet" isList>
        <PublisherSetIcon className="shrink-0" />
        <span className="truncate">{name}</span>
      </LaterButton>
    </div>
  );
}

export function PublisherFormat() {
  const [isOpen, setIsOpen] = useState(true);
  return (
    <Band label="Format" isOpen={isOpen} onToggle={() => setIsOpen(!isOpen)}>
      <LaterButton id="nav.format" isList />
    </Band>
  );
}

export function PublishBar() {
  return (
    <div className="mt-auto flex shrink-0 gap-1 border-(--ac-separator) border-t p-2">
      <LaterButton id="nav.publish" />
      <NavigatorTool entry={{ command: { ...commandOf('nav.publishScope'), icon: PublishScopeIcon } }} />
    </div>
  );
}

interface LaterButtonProps {
  readonly id: CommandId;
  /** Whether the button will open a list. */
  readonly isList?: boolean;
  readonly children?: React.ReactNode;
}

/** Disabled button for a command that isn't available yet. It fills the available width. */
export function LaterButton({ id, isList, children }: LaterButtonProps) {
  const command = commandOf(id);
  const { disabled, title } = commandState(command, useArchicadSelector(commandContext));
  return (
    <button
      type="button"
      disabled={disabled}
      title={title}
      aria-label={command.label}
      className="flex h-6 w-full min-w-0 flex-1 items-center justify-center gap-1.5 rounded-[6px] bg-(--ac-button) px-2 disabled:text-(--ac-text-off)"
    >
      {children ?? command.label}
      {isList && <ChevronDownIcon className="ml-auto shrink-0" />}
    </button>
  );
}
