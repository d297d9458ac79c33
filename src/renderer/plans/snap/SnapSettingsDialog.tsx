import { X } from 'lucide-react';
import { Dialog } from 'radix-ui';
import { type ReactNode, useId } from 'react';
import { cn } from '../../kit/cn';
import {
  SNAP_KEY_HINTS,
  SNAP_KIND_LABELS,
  SNAP_KINDS,
  type SnapPrefs,
  type SwitchedSnapKind,
} from './snapTypes';

export interface SnapSettingsDialogProps {
  readonly snaps: SnapPrefs;
  setSnaps(change: Partial<SnapPrefs>): void;
  onClose(): void;
  readonly title?: string;
  /** Names of snaps that are shown as "coming soon". */
  readonly notYet?: readonly string[];
  readonly byZoomLabel?: string;
  readonly tips?: ReactNode;
  readonly hideKinds?: readonly SwitchedSnapKind[];
  readonly hideKeys?: boolean;
  /** Additional content below the settings. */
  readonly children?: ReactNode;
}

const TRACKING = { alignment: 'Alignment lines', angle: 'Angle increments' } as const;
const ANGLES = [90, 45, 30, 15, 5, 1];

const isTracking = (kind: SwitchedSnapKind): kind is keyof typeof TRACKING => kind in TRACKING;

/**
 * A non-modal dialog at the top of its container. The plan below stays usable, and a press on the plan closes
 * the dialog.
 */
export function SnapSettingsDialog({
  snaps,
  setSnaps,
  onClose,
  title = 'Snaps',
  notYet = [],
  byZoomLabel = 'By zoom',
  tips,
  hideKinds = [],
  hideKeys = false,
  children,
}: SnapSettingsDialogProps) {
  const { off, kinds, angleStep } = snaps;
  const angleId = useId();
  const shown = SNAP_KINDS.filter((kind) => !hideKinds.includes(kind));
  const kindBox = (kind: SwitchedSnapKind, label: string) => (
    <Choice
      key={kind}
      label={label}
      hint={hideKeys ? undefined : SNAP_KEY_HINTS[kind]}
      disabled={off}
      checked={kinds[kind] !== false}
      onChange={(isOn) => setSnaps({ kinds: { ...kinds, [kind]: isOn } })}
    />
  );
  return (
    <Dialog.Root open modal={false} onOpenChange={(open) => !open && onClose()}>
      <Dialog.Content
        aria-describedby={undefined}
        className="pop absolute inset-x-0 top-3 z-20 mx-auto max-h-[calc(100%-1.5rem)] w-[330px] overflow-y-auto rounded-lg border border-line bg-raised p-3 text-ink shadow-md"
      >
        <header className="mb-2 flex items-center justify-between">
          <Dialog.Title className="font-medium">{title}</Dialog.Title>
          <Dialog.Close
            aria-label="Close"
            className="flex size-7 items-center justify-center rounded-md text-ink-3 hover:bg-hover hover:text-ink"
          >
            <X className="size-4" />
          </Dialog.Close>
        </header>
        <Choice
          label="Snaps Off"
          hint={hideKeys ? undefined : '(SO for one pick)'}
          checked={off}
          onChange={(isOff) => setSnaps({ off: isOff })}
        />
        <Block title="Object Snaps" dimmed={off}>
          <div className="grid grid-cols-2 gap-x-3">
            {shown
              .filter((kind) => !isTracking(kind))
              .map((kind) => kindBox(kind, `${SNAP_KIND_LABELS[kind]}s`))}
            {notYet.map((name) => (
              <Choice key={name} label={name} title={`${name} (coming soon)`} disabled checked={false} />
            ))}
          </div>
        </Block>
        <Block title="Tracking" dimmed={off}>
          {shown.filter(isTracking).map((kind) => kindBox(kind, TRACKING[kind]))}
          <div className="mt-1 flex h-7 items-center justify-between">
            <label htmlFor={angleId}>Angular increment</label>
            <select
              id={angleId}
              disabled={off}
              value={angleStep}
              onChange={(event) => setSnaps({ angleStep: Number(event.target.value) })}
              className="field h-7 px-1.5 text-sm"
            >
              <option value={0}>{byZoomLabel}</option>
              {ANGLES.map((angle) => (
                <option key={angle} value={angle}>
                  {angle}°
                </option>
              ))}
            </select>
          </div>
        </Block>
        {children}
        {tips && <p className="mt-2 text-ink-3 text-sm">{tips}</p>}
      </Dialog.Content>
    </Dialog.Root>
  );
}

function Block(props: { readonly title: string; readonly dimmed: boolean; readonly children: ReactNode }) {
  return (
    <fieldset className={cn('mt-3', props.dimmed && 'opacity-50')}>
      <legend className="mb-1 text-ink-3 text-sm">{props.title}</legend>
      {props.children}
    </fieldset>
  );
}

interface ChoiceProps {
  readonly label: string;
  readonly hint?: string | undefined;
  readonly title?: string;
  readonly checked: boolean;
  readonly disabled?: boolean;
  onChange?(checked: boolean): void;
}

function Choice({ label, hint, title, checked, disabled, onChange }: ChoiceProps) {
  return (
    <label title={title} className="flex h-7 items-center gap-2">
      <input
        type="checkbox"
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange?.(event.target.checked)}
        className="size-4 accent-accent"
      />
      {label}
      {hint && <span className="text-ink-3 text-sm">{hint}</span>}
    </label>
  );
}
