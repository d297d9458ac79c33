import { ChevronDown, ChevronRight } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { RevitNamed } from '../../editorTypes';
import type { RevitParamRow, RevitParamRowGroup } from './paramRows';
import { RevitParamEditor } from './RevitParamEditor';

export interface RevitParamGroupRowProps {
  readonly label: string;
  readonly open: boolean;
  readonly onToggle: () => void;
  readonly children: ReactNode;
}

/** A collapsible group of rows. */
export function RevitParamGroupRow({ label, open, onToggle, children }: RevitParamGroupRowProps) {
  const Chevron = open ? ChevronDown : ChevronRight;
  return (
    <section aria-label={label}>
      <button
        type="button"
        aria-expanded={open}
        className="focus-inset flex h-5.5 w-full items-center gap-1 border-line border-b bg-sunken px-1.5 text-left font-semibold hover:bg-hover"
        onClick={onToggle}
      >
        <Chevron aria-hidden="true" className="size-3 shrink-0 text-ink-3" />
        <span className="truncate">{label}</span>
      </button>
      {open && children}
    </section>
  );
}

export function RevitParamLine({ name, children }: { readonly name: string; readonly children: ReactNode }) {
  return (
    <div className="flex h-6 items-center border-line border-b">
      <span title={name} className="w-[46%] shrink-0 truncate border-line border-r px-2 text-ink-2 leading-6">
        {name}
      </span>
      {children}
    </div>
  );
}

/** Keeps the names of the groups that the user has collapsed. Returns the state of a group by its name. */
export function useOpenGroups() {
  const [closed, setClosed] = useState<readonly string[]>([]);
  return (label: string) => ({
    open: !closed.includes(label),
    onToggle: () =>
      setClosed((known) =>
        known.includes(label) ? known.filter((other) => other !== label) : [...known, label],
      ),
  });
}

export type RevitParamLookup = 'phases' | 'worksets';
type Options = readonly RevitNamed[] | null;

export interface RevitParamGroupTableProps {
  readonly group: RevitParamRowGroup;
  readonly open: boolean;
  readonly onToggle: () => void;
  readonly editable: boolean;
  readonly busy: boolean;
  readonly levelOptions: Options;
  /** Null until the phases have been loaded. The same applies to `worksets`. */
  readonly phases: Options;
  readonly worksets: Options;
  readonly onOpenLookup: (what: RevitParamLookup) => void;
  readonly onCommit: (row: RevitParamRow, text: string, option?: RevitNamed, seen?: unknown) => unknown;
  readonly onDirty: (commit: (() => void) | null) => void;
}

const LOOKUPS: Partial<Record<RevitParamRow['kind'], RevitParamLookup>> = {
  phase: 'phases',
  workset: 'worksets',
};

export function RevitParamGroupTable(props: RevitParamGroupTableProps) {
  const { group, open, onToggle, editable, busy, onOpenLookup, onCommit, onDirty } = props;
  return (
    <RevitParamGroupRow label={group.label} {...{ open, onToggle }}>
      {group.rows.map((row) => {
        const lookup = LOOKUPS[row.kind];
        return (
          <RevitParamLine key={row.key} name={row.name}>
            <RevitParamEditor
              label={row.name}
              kind={editable ? row.kind : 'readonly'}
              display={row.value}
              varies={row.varies}
              value={row.varies ? undefined : row.param?.value}
              options={lookup ? props[lookup] : props.levelOptions}
              busy={busy}
              onCommit={(...entered) => onCommit(row, ...entered)}
              onDirty={onDirty}
              onOpenOptions={lookup && (() => onOpenLookup(lookup))}
            />
          </RevitParamLine>
        );
      })}
    </RevitParamGroupRow>
  );
}
