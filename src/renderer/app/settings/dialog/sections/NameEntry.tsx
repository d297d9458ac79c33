import { type FormEvent, useEffect, useId, useRef, useState } from 'react';
import type { AuthUser } from '../../../../../shared/protocol/rest';
import { GlassInput } from '../../../../kit/controls/Field';
import { GlassButton } from '../../../../kit/controls/GlassButton';
import { SettingEntry } from '../../../../kit/controls/settings';
import { AuthStore } from '../../../auth/AuthStore';

type Outcome = { readonly kind: 'none' | 'saved' } | { readonly kind: 'error'; readonly message: string };

export function NameEntry({ user }: { readonly user: AuthUser | null }) {
  const stored = user?.full_name ?? '';
  const [name, setName] = useState(stored);
  const [saving, setSaving] = useState(false);
  const [outcome, setOutcome] = useState<Outcome>({ kind: 'none' });
  const noteId = useId();
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => setName(stored), [stored]);
  useEffect(() => {
    // Saving disables the field and hides the button, which removes the focus from them.
    if (!saving && outcome.kind !== 'none') field.current?.focus();
  }, [saving, outcome.kind]);
  const changed = name.trim() !== stored.trim();

  async function save(event: FormEvent) {
    event.preventDefault();
    if (!changed || saving) return;
    if (!name.trim()) {
      setOutcome({ kind: 'error', message: 'Enter a name.' });
      return;
    }
    setSaving(true);
    try {
      const { error } = await AuthStore.getState().completeProfile(name);
      setOutcome(error ? { kind: 'error', message: error } : { kind: 'saved' });
    } catch {
      setOutcome({ kind: 'error', message: 'Could not save your name.' });
    } finally {
      setSaving(false);
    }
  }

  return (
    <SettingEntry
      title="Name"
      description={
        <span id={noteId} role="status">
          <OutcomeNote outcome={outcome} />
        </span>
      }
      control={
        // The button is shown before the field, but Tab must lead to it from there, and not to "Log out".
        <form className="flex flex-row-reverse items-center gap-2" onSubmit={save}>
          <GlassInput
            ref={field}
            aria-label="Name"
            aria-describedby={noteId}
            aria-invalid={outcome.kind === 'error'}
            placeholder="Your name"
            className="w-[280px]"
            disabled={!user || saving}
            value={name}
            onChange={(event) => {
              setName(event.target.value);
              setOutcome({ kind: 'none' });
            }}
          />
          {user && changed && (
            <GlassButton type="submit" size="sm" variant="primary" disabled={saving}>
              {saving ? 'Saving' : 'Save'}
            </GlassButton>
          )}
        </form>
      }
    />
  );
}

function OutcomeNote({ outcome }: { readonly outcome: Outcome }) {
  switch (outcome.kind) {
    case 'none':
      return 'Shown to people you share projects with.';
    case 'saved':
      return 'Name saved.';
    case 'error':
      return <span className="text-danger">{outcome.message}</span>;
  }
}
