import { NO_UNDO } from '../../../../shared/cad/archicad/operations';
import { chordText } from '../../../kit/commands/command';
import type { ArchicadEditor, ArchicadEditorState, CommandContext, EditorCommand } from '../editorTypes';
import { editLabel, shortUndoLabel } from '../edits/labels';
import { activeView, commandInProgress, isSending, liveWriteBlock, viewKindOf } from '../store/readers';
import { toolForCommand } from '../tools/table';
import { toolRefusal } from '../tools/toolSession';

/** Returns undefined for a command that is not available yet. */
export function actionOf(command: EditorCommand): ((editor: ArchicadEditor) => void) | undefined {
  const { id, run, blocked, Dialog, Panel } = command;
  if (run || blocked) return run;
  if (Dialog) return ({ store }) => store.getState().openDialog({ id: 'command', command: id });
  if (Panel) return ({ store }) => store.getState().openPanel(id);
  const tool = toolForCommand(id);
  return tool && (({ tools }) => tools.start(tool));
}

const contexts = new WeakMap<ArchicadEditorState, CommandContext>();

export function commandContext(state: ArchicadEditorState): CommandContext {
  const known = contexts.get(state);
  if (known) return known;
  const { phase, selected, live, undo, lastTransform } = state;
  const context: CommandContext = {
    ready: phase === 'ready',
    selection: selected.length,
    agentBusy: live?.agentBusy === true,
    live: live?.state === 'live',
    command: commandInProgress(state),
    view: viewKindOf(activeView(state)),
    // The edit on its way to Archicad can be undone already, and has replaced the steps to redo.
    undo: isSending(state) ? { ...NO_UNDO, canUndo: true } : undo,
    repeat: lastTransform && shortUndoLabel(editLabel(lastTransform, [])),
    writeBlock: liveWriteBlock(live),
    drawRefusal(command) {
      const tool = toolForCommand(command);
      return tool ? toolRefusal(state, tool) : null;
    },
  };
  contexts.set(state, context);
  return context;
}

/** Returns the label with its current subject, such as "Undo Drag". */
export function commandLabel({ label, about }: EditorCommand, context: CommandContext): string {
  const subject = about?.(context);
  return subject ? `${label} ${subject}` : label;
}

export interface CommandState {
  readonly disabled: boolean;
  /** Tooltip: the name with its shortcut, or the reason why the command is disabled. */
  readonly title: string;
}

export function commandState(command: EditorCommand, context: CommandContext): CommandState {
  const name = commandLabel(command, context);
  const refuse = (reason: string, of = name): CommandState => ({ disabled: true, title: `${of}: ${reason}` });
  const { id, label, keys, blocked, draws, note } = command;
  const [chord] = keys ?? [];
  const plain = { disabled: false, title: chord ? `${name} (${chordText(chord)})` : name };

  if (blocked !== undefined) return refuse(blocked, label);
  if (!actionOf(command)) return refuse('coming soon', label);
  if (!context.ready) return refuse('the project is still loading');
  if (draws) {
    const refusal = context.drawRefusal(id);
    return refusal === null ? plain : { disabled: true, title: refusal };
  }
  const reason = refusalOf(command, context);
  if (reason !== null) return refuse(reason);
  const ownReason = command.refusal?.(context);
  if (ownReason) return refuse(ownReason, label);
  const warning = command.warning?.(context);
  if (warning) return { disabled: false, title: `${name}: ${warning}` };
  return note === undefined ? plain : { disabled: false, title: note };
}

/** Returns why a command that acts on the project or the selection is disabled, or null. */
function refusalOf(command: EditorCommand, context: CommandContext): string | null {
  const { write, project, idleOnly, needsSelection, offIn, selectionIn } = command;
  const { agentBusy, live, writeBlock, view, selection } = context;
  if (idleOnly && context.command) return 'finish the running command first (Esc cancels it)';
  if (write && agentBusy) return 'Dolva is working in this project; wait for the run to finish';
  if ((write || project) && !live) return 'needs the project open in Archicad';
  if (write && !project && writeBlock) return writeBlock;
  if (offIn?.includes(view)) return 'not available in this view';
  if (selection === 0 && (needsSelection || selectionIn?.includes(view))) return 'select something first';
  return null;
}
