import { type FormEvent, useId, useState } from 'react';
import { useStore } from 'zustand';
import type { PageDialog } from '../../../../shared/webViewWire';
import { GlassInput } from '../../../kit/controls/Field';
import { GlassButton } from '../../../kit/controls/GlassButton';
import type { ViewPartProps } from './viewPart';

/** Shows a dialog of the web page, such as a question. Only this page waits for the answer. */
export function PageDialogCard({ client, onClose }: ViewPartProps) {
  const dialog = useStore(client.state, (state) => state.dialog);
  if (!dialog) return null;
  const answer = (accept: boolean, text: string) => {
    client.answerDialog(accept, text);
    onClose();
  };
  return (
    // Also shown above a failed page, which covers the web page and makes it invisible.
    <div className="scrim visible absolute inset-0 z-10 flex items-start justify-center p-6">
      <DialogForm dialog={dialog} onAnswer={answer} />
    </div>
  );
}

/** Texts of the dialogs whose message doesn't come from the web page. */
const WORDINGS: { readonly [Type in PageDialog['type']]?: Wording } = {
  beforeunload: {
    title: 'Leave this page?',
    message: 'Your changes may not be saved.',
    cancelLabel: 'Stay',
    confirmLabel: 'Leave',
  },
  resend: {
    title: 'Send the form again?',
    message: 'This page is the response to a form. Reloading it could repeat an order, for example.',
    cancelLabel: 'Cancel',
    confirmLabel: 'Send again',
  },
};

interface Wording {
  readonly title: string;
  readonly message: string;
  readonly cancelLabel: string;
  readonly confirmLabel: string;
}

interface DialogFormProps {
  readonly dialog: PageDialog;
  onAnswer(accept: boolean, text: string): void;
}

function DialogForm({ dialog, onAnswer }: DialogFormProps) {
  const { type, message, defaultText, address } = dialog;
  const [text, setText] = useState(defaultText);
  const titleId = useId();
  const wording = WORDINGS[type] ?? {
    title: `${hostOf(address)} says`,
    message,
    cancelLabel: 'Cancel',
    confirmLabel: 'OK',
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onAnswer(true, text);
  };
  return (
    <form
      role="alertdialog"
      aria-labelledby={titleId}
      className="pop flex max-h-full w-full max-w-100 flex-col gap-3 rounded-xl bg-raised p-4 shadow-lg"
      onSubmit={submit}
      onKeyDown={(event) => {
        event.stopPropagation();
        if (event.key === 'Escape') onAnswer(false, '');
      }}
    >
      <p id={titleId} className="font-medium">
        {wording.title}
      </p>
      <p className="selectable wrap-anywhere min-h-0 overflow-y-auto whitespace-pre-wrap text-ink-2">
        {wording.message}
      </p>
      {type === 'prompt' && (
        <GlassInput
          aria-label="Answer"
          autoFocus
          onFocus={(event) => event.currentTarget.select()}
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
      )}
      <div className="flex justify-end gap-2">
        {type !== 'alert' && (
          <GlassButton size="sm" onClick={() => onAnswer(false, '')}>
            {wording.cancelLabel}
          </GlassButton>
        )}
        <GlassButton type="submit" size="sm" variant="primary" autoFocus={type !== 'prompt'}>
          {wording.confirmLabel}
        </GlassButton>
      </div>
    </form>
  );
}

function hostOf(address: string): string {
  return (URL.canParse(address) && new URL(address).host) || 'This page';
}
