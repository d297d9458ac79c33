import type { JournalLine } from '../../../shared/cad/live';
import { textOr } from '../../../shared/read';
import type { ChangeSet } from './ChangeLog';
import type { CheckReason } from './Checks';
import { elementGuid } from './references';

/** An edit to which the journal attributes the changes of its elements. */
export interface EditNote {
  /**
   * Call this before the changes of the edit are checked, with the elements that it has created, and those that
   * Archicad has refused to change. Others may have changed the refused ones meanwhile.
   */
  settle(created: readonly string[], refused: readonly string[]): void;
  /** Call this if the edit has changed nothing. */
  drop(): void;
  /**
   * Call this when the edit has ended, with the ids of the elements that it has created. `isChecked` tells
   * whether a check has already found its changes.
   */
  end(created?: readonly string[], isChecked?: boolean): void;
}

/** Time in ms during which Archicad may still report the changes of an edit. */
const EDITOR_MS = 5000;
const AGENT_MS = 60_000;

interface Mark {
  /** Elements that were changed. Null if they aren't known, so that all changes match. */
  ids: ReadonlySet<string> | null;
  readonly op: string | null;
  readonly label: string | null;
  until: number;
  /** Whether a check has found the changes. All that later checks find was then changed by others. */
  isChecked?: boolean;
}

/** Determines who made a change, because Archicad only reports which elements have changed. */
export class Attribution {
  #edits: readonly Mark[] = [];
  #agentSteps: readonly Mark[] = [];

  /**
   * Records an edit that begins now. An edit without ids creates elements whose GUIDs aren't known yet, so all
   * changes are attributed to it until it ends.
   */
  noteEdit(ids: readonly string[], op: string | null, label: string | null): EditNote {
    const known = ids.length > 0 ? new Set(ids) : null;
    const edit: Mark = { ids: known, op, label, until: Number.POSITIVE_INFINITY };
    this.#edits = [...this.#edits, edit];
    return {
      settle(created, refused) {
        edit.ids = edit.ids && new Set([...edit.ids, ...created].filter((id) => !refused.includes(id)));
      },
      drop: () => {
        this.#edits = this.#edits.filter((other) => other !== edit);
      },
      end(created = [], isChecked = false) {
        edit.isChecked = isChecked;
        if (created.length > 0) edit.ids = new Set([...(edit.ids ?? []), ...created]);
        edit.until = Date.now() + EDITOR_MS;
      },
    };
  }

  /** Records what the agent's scripts wrote to the journal. Returns false if the lines name no elements. */
  noteAgentLines(lines: readonly JournalLine[]): boolean {
    const steps = lines
      .map(({ ids, op, label }) => ({
        ids: new Set(Array.isArray(ids) ? ids.flatMap((id) => elementGuid(id) ?? []) : []),
        op: textOr(op, null),
        label: textOr(label, null),
        until: Date.now() + AGENT_MS,
      }))
      .filter(({ ids }) => ids.size > 0);
    this.#agentSteps = [...this.#agentSteps, ...steps];
    return steps.length > 0;
  }

  /**
   * Returns who changed these elements. `reason` is that of the check that found the changes, and undefined for
   * changes that Archicad has reported. `isAssumed` is true if the report is probably that of an edit whose changes
   * a check has already found: Archicad reports edits late, but somebody else may have changed the elements since.
   */
  of(
    ids: readonly string[],
    isAgentBusy: boolean,
    reason?: CheckReason,
  ): Pick<ChangeSet, 'source' | 'op' | 'label'> & { readonly isAssumed: boolean } {
    this.#edits = this.#edits.filter(isCurrent);
    this.#agentSteps = this.#agentSteps.filter(isCurrent);
    // The latest match counts, because earlier changes of these elements have already been reported.
    const matches = (mark: Mark) => ids.some((id) => mark.ids?.has(id) ?? true);
    const edit = this.#edits.findLast(
      (mark) => matches(mark) && !(reason !== undefined && mark.isChecked === true),
    );
    const step = edit ? undefined : this.#agentSteps.findLast(matches);
    const isAgents = step !== undefined || isAgentBusy || reason === 'agent';
    return {
      source: edit || reason === 'write' ? 'editor' : isAgents ? 'agent' : 'archicad',
      op: (edit ?? step)?.op ?? null,
      label: (edit ?? step)?.label ?? null,
      isAssumed: edit?.isChecked === true,
    };
  }
}

const isCurrent = ({ until }: Mark): boolean => until > Date.now();
