import { type FormEvent, useId, useState } from 'react';
import { GlassInput } from '../../../kit/controls/Field';
import { GlassButton } from '../../../kit/controls/GlassButton';
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../../kit/dialogs/Dialog';
import type { RevitPrompt } from '../editorTypes';

interface RevitPromptDialogProps {
  readonly prompt: RevitPrompt;
  onClose(): void;
}

export function RevitPromptDialog({ prompt, onClose }: RevitPromptDialogProps) {
  const { title, label, okLabel, isNumber = false, defaultValue = '', placeholder, hint, onOk } = prompt;
  const id = useId();
  const [text, setText] = useState(defaultValue);
  const given = text.trim();
  function submit(event: FormEvent): void {
    event.preventDefault();
    if (given === '') return;
    // `onOk` may open another dialog, so this one is closed first.
    onClose();
    onOk(given);
  }
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent className="sm:max-w-sm" {...(!hint && { 'aria-describedby': undefined })}>
        <form onSubmit={submit} className="grid gap-4">
          <DialogHeader>
            <DialogTitle>{title}</DialogTitle>
          </DialogHeader>
          <div className="grid gap-1.5">
            <label htmlFor={id}>{label}</label>
            <GlassInput
              id={id}
              value={text}
              placeholder={placeholder}
              inputMode={isNumber ? 'decimal' : 'text'}
              autoComplete="off"
              onFocus={({ currentTarget }) => currentTarget.select()}
              onChange={(event) => setText(event.target.value)}
            />
            {hint && <DialogDescription className="text-ink-3 text-sm">{hint}</DialogDescription>}
          </div>
          <DialogFooter>
            <DialogClose asChild>
              <GlassButton size="sm">Cancel</GlassButton>
            </DialogClose>
            <GlassButton size="sm" variant="primary" type="submit" disabled={given === ''}>
              {okLabel}
            </GlassButton>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}
