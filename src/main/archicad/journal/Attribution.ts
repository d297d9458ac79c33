import type { JournalLine } from '../../../shared/cad/live';
import { textOr } from '../../../shared/read';
import type { ChangeSet, CheckReason } from '../parts';
import { elementGuid } from './references';

const EDITOR_MS = 5000;
const AGENT_MS = 60_000;

interface Mark {
  readonly ids: Set<string>;
  readonly op: string | null;
  readonly label: string | null;
  until: number;
}

/** Tells who made a change: Archicad only reports which elements it touched. */
export class Attribution {
  #edits: readonly Mark[] = [];
  #agentSteps: readonly Mark[] = [];

  /**
   * An edit without ids creates elements whose GUIDs nobody knows yet, so every change is taken for its own
   * until it has ended. The answer ends it.
   */
  noteEdit(
    ids: readonly string[],
    op: string | null,
    label: string | null,
  ): (created?: readonly string[]) => void {
    const edit: Mark = { ids: new Set(ids), op, label, until: Number.POSITIVE_INFINITY };
    this.#edits = [...this.#edits, edit];
    return (created = []) => {
      for (const id of created) edit.ids.add(id);
      edit.until = Date.now() + EDITOR_MS;
    };
  }

  /** False when the lines name no element. */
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

  /** `reason` is that of the check which found the changes, if one did. */
  of(
    ids: readonly string[],
    isAgentBusy: boolean,
    reason?: CheckReason,
  ): Pick<ChangeSet, 'source' | 'op' | 'label'> {
    this.#edits = this.#edits.filter(isCurrent);
    this.#agentSteps = this.#agentSteps.filter(isCurrent);
    // The last one: whatever touched these elements before has been told already.
    const edit = this.#edits.findLast((mark) => mark.ids.size === 0 || ids.some((id) => mark.ids.has(id)));
    const step = edit ? undefined : this.#agentSteps.findLast((mark) => ids.some((id) => mark.ids.has(id)));
    const isAgents = step !== undefined || isAgentBusy || reason === 'agent';
    return {
      source: edit || reason === 'write' ? 'editor' : isAgents ? 'agent' : 'archicad',
      op: (edit ?? step)?.op ?? null,
      label: (edit ?? step)?.label ?? null,
    };
  }
}

const isCurrent = ({ until }: Mark): boolean => until > Date.now();
