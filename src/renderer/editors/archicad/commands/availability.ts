import { chordText } from '../../../kit/commands/command';
import type { ArchicadEditor, ArchicadEditorState, CommandContext, EditorCommand } from '../editorTypes';
import { archicadUndoCan, editLabel, shortUndoLabel } from '../edits/labels';
import { activeView, commandInProgress, liveWriteBlock, viewKindOf } from '../store/readers';
import { toolForCommand } from '../tools/table';
import { toolRefusal } from '../tools/toolSession';

/** Undefined for a command that is still to come. */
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
    undo,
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

/** With what Undo, Redo and Repeat are about. */
export function commandLabel({ id, label }: EditorCommand, { undo, repeat }: CommandContext): string {
  const about = {
    'edit.undo': undo.undoLabel && shortUndoLabel(undo.undoLabel),
    'std.undo': undo.undoLabel && shortUndoLabel(undo.undoLabel),
    'edit.redo': undo.redoLabel && shortUndoLabel(undo.redoLabel),
    'std.redo': undo.redoLabel && shortUndoLabel(undo.redoLabel),
    'edit.repeat': repeat,
  }[id];
  return about ? `${label} ${about}` : label;
}

export interface CommandState {
  readonly disabled: boolean;
  /** For its tooltip: the name and the key, or why it can't be had. */
  readonly title: string;
}

export function commandState(command: EditorCommand, context: CommandContext): CommandState {
  const name = commandLabel(command, context);
  const refuse = (reason: string, of = name): CommandState => ({ disabled: true, title: `${of}: ${reason}` });
  const { id, label, keys, blocked, draws, note } = command;
  const { undo } = context;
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
  switch (id) {
    case 'edit.undo':
    case 'std.undo':
      if (!undo.canUndo) return refuse('nothing to undo', 'Undo');
      if (undo.undoBlocked) {
        return {
          disabled: false,
          title: `${name}: Dolva cannot undo this step; ${archicadUndoCan()}`,
        };
      }
      if (undo.undoChanged) {
        return {
          disabled: false,
          title: `${name}: these elements changed in Archicad since; Dolva asks first`,
        };
      }
      break;
    case 'edit.redo':
    case 'std.redo':
      if (!undo.canRedo) return refuse('nothing to redo', 'Redo');
      break;
    case 'edit.repeat':
      if (context.repeat === null)
        return refuse('drag, rotate, mirror or multiply something first', 'Repeat');
  }
  return note === undefined ? plain : { disabled: false, title: note };
}

/** What stands in the way of a command that acts on the project or the selection. */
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
