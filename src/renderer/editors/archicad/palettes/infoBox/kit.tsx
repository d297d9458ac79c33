import type { ReactNode } from 'react';
import { cn } from '../../../../kit/cn';
import { Hint } from '../../../../kit/controls/Tooltip';
import type { EditorIcon } from '../../chrome/icons/drawIcon';

/**
 * The Info Box consists of groups of equal width. Everything in them has a fixed position in px, as in
 * Archicad.
 */

/** Rows of a group, in px: two halves, or a single row across both. */
const ROWS = {
  upper: { y: 18, h: 20 },
  lower: { y: 39, h: 20 },
  cells: { y: 24, h: 30 },
  field: { y: 27, h: 23 },
  both: { y: 18, h: 41 },
} as const;

export type InfoRow = keyof typeof ROWS;

/** Width of the four cells in a row, in px. */
const CELL_W = 44;
export const cellAt = (index: number) => ({ x: 4 + CELL_W * index, w: CELL_W });

export interface InfoGroupProps {
  readonly title: string;
  readonly children: ReactNode;
}

export function InfoGroup({ title, children }: InfoGroupProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: the layout doesn't work with a fieldset.
    <div
      role="group"
      aria-label={title}
      className="relative h-full w-[185px] shrink-0 border-(--ac-separator) border-r"
    >
      <span
        aria-hidden="true"
        className="absolute top-0.5 left-1 w-[176px] truncate text-(--ac-text-3) text-[10px] leading-[13px]"
      >
        {title}:
      </span>
      {children}
    </div>
  );
}

export interface InfoCellProps {
  readonly row: InfoRow;
  readonly x?: number;
  readonly w?: number;
  readonly title?: string;
  readonly className?: string;
  readonly children: ReactNode;
}

export function InfoCell({ row, x = 4, w = 176, title, className, children }: InfoCellProps) {
  const { y, h } = ROWS[row];
  return (
    <div
      title={title}
      className={cn('absolute flex items-center text-sm', className)}
      style={{ left: x, top: y, width: w, height: h }}
    >
      {children}
    </div>
  );
}

export interface InfoButtonProps {
  readonly icon: EditorIcon;
  readonly label: string;
  /** Reason why the button is disabled, or null. */
  readonly disabled?: string | null;
  /** "mixed" if the selected elements differ. */
  readonly pressed?: boolean | 'mixed';
  readonly title?: string;
  readonly className?: string;
  onClick?(): void;
}

export function InfoButton({
  icon: Icon,
  label,
  disabled,
  pressed,
  title,
  className,
  onClick,
}: InfoButtonProps) {
  return (
    <Hint content={disabled ?? title ?? label} side="bottom">
      {/* Only `aria-disabled`, because a disabled button would not show the hint with the reason. */}
      <button
        type="button"
        aria-label={label}
        aria-disabled={Boolean(disabled)}
        aria-pressed={pressed}
        className={cn(
          'focus-inset grid size-full min-w-0 place-items-center rounded-[5px] text-(--ac-icon)',
          !disabled && 'hover:bg-(--ac-hover) active:bg-(--ac-pressed)',
          // Paler while a tool is waiting for input.
          pressed === true && 'bg-(--ac-selected) hover:bg-(--ac-selected) in-data-command:bg-(--ac-pressed)',
          disabled && 'opacity-45',
          className,
        )}
        onClick={() => disabled || onClick?.()}
      >
        <Icon />
      </button>
    </Hint>
  );
}

interface Pictogram {
  readonly icon: EditorIcon;
  readonly size?: number;
  readonly row: InfoRow;
  readonly x: number;
  readonly w: number;
}

/** Icon beside the fields that it describes. */
export function InfoPictogram({ icon: Icon, size, row, x, w }: Pictogram) {
  return (
    <InfoCell row={row} x={x} w={w} className="pointer-events-none justify-center text-(--ac-icon)">
      <Icon {...(size !== undefined && { size })} />
    </InfoCell>
  );
}

interface UnitProps {
  readonly row: InfoRow;
  readonly x: number;
  readonly of?: 'length' | 'angle';
}

/** Unit of the field before it. */
export function Unit({ row, x, of = 'length' }: UnitProps) {
  return (
    <InfoCell row={row} x={x} w={24} className="text-(--ac-text-3)">
      {of === 'length' ? 'mm' : '°'}
    </InfoCell>
  );
}

export interface InfoValueProps {
  /** Tooltip with the reason why the value can't be changed, or with the whole text. */
  readonly title: string;
  readonly children?: ReactNode;
}

/** Read-only value for settings that can only be changed in Archicad. */
export function InfoValue({ title, children }: InfoValueProps) {
  return (
    <span
      title={title}
      className="field flex size-full min-w-0 items-center rounded-[5px] bg-transparent! px-1.5 text-(--ac-text-off)"
    >
      <span className="truncate">{children ?? '—'}</span>
    </span>
  );
}
