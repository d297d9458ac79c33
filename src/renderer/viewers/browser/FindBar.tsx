import { ChevronDown, ChevronUp, X } from 'lucide-react';
import { type KeyboardEvent, type RefObject, useEffect, useState } from 'react';
import type { FindWay, Found } from '../../../shared/guestWire';
import { GlassInput } from '../../kit/controls/Field';
import { ToolbarSpacer, ToolbarTool, ViewerToolbar } from '../../kit/controls/toolbar';

export interface FindBarProps {
  readonly found: Found | null;
  readonly inputRef: RefObject<HTMLInputElement | null>;
  onFind(text: string, way: FindWay): void;
  onClose(): void;
}

export function FindBar({ found, inputRef, onFind, onClose }: FindBarProps) {
  const [text, setText] = useState('');
  useEffect(() => () => onFind('', 'anew'), [onFind]);
  const pressed = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter' && text !== '') onFind(text, event.shiftKey ? 'previous' : 'next');
    else if (event.key === 'Escape') onClose();
    else return;
    event.preventDefault();
  };
  return (
    <ViewerToolbar role="search" onKeyDown={pressed}>
      <GlassInput
        ref={inputRef}
        // Opened by the user in order to type.
        autoFocus
        aria-label="Find in page"
        placeholder="Find in page"
        autoComplete="off"
        spellCheck={false}
        className="h-7 w-64 text-sm"
        value={text}
        onChange={(event) => {
          setText(event.target.value);
          onFind(event.target.value, 'anew');
        }}
      />
      <output className="min-w-12 px-1 text-ink-3 tabular-nums">
        {text !== '' && found && `${found.active}/${found.count}`}
      </output>
      <ToolbarTool label="Previous match" disabled={text === ''} onClick={() => onFind(text, 'previous')}>
        <ChevronUp aria-hidden="true" />
      </ToolbarTool>
      <ToolbarTool label="Next match" disabled={text === ''} onClick={() => onFind(text, 'next')}>
        <ChevronDown aria-hidden="true" />
      </ToolbarTool>
      <ToolbarSpacer />
      <ToolbarTool label="Close" onClick={onClose}>
        <X aria-hidden="true" />
      </ToolbarTool>
    </ViewerToolbar>
  );
}
