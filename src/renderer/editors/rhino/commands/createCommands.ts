import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import type { RhinoCommandContext, RhinoCommands, RhinoDocStore } from '../editorTypes';
import { rhinoCommandTable } from './table';

/**
 * Returns the script for typed text. The prefix runs a command without dialogs and by its English name,
 * whatever the language of Rhino.
 */
const scriptOf = (text: string): string => (/\s|^[-_!']/.test(text) ? text : `_-${text}`);

export function createCommands(store: RhinoDocStore, context: RhinoCommandContext): RhinoCommands {
  const { src, log } = store.getState();
  const { runner } = context;
  /** The last command, which Enter repeats. */
  let last: string | null = null;

  function start(name: string): boolean {
    const command = rhinoCommandTable.get(name.toLowerCase());
    if (!command) return false;
    last = name;
    log(name, 'input');
    runner
      .run(name, async (ask) => {
        const result = await command(context, ask);
        if (typeof result === 'string') log(result);
      })
      .catch((error: unknown) => log(coreErrorMessage(error), 'error'));
    return true;
  }

  async function sendToRhino(text: string): Promise<void> {
    log(text, 'input');
    try {
      const answer = await dolva.rhino.command(src, { script: scriptOf(text), label: text });
      if (answer.status !== 'ok') log(answer.message, 'error');
    } catch (error) {
      log(coreErrorMessage(error), 'error');
    }
  }

  return {
    start,
    submit(typed) {
      const text = typed.trim();
      // A command without a pending question has already sent its edit, so the next command can start.
      if (runner.asks) {
        if (!runner.submit(text)) log(`Unknown input: ${text}`, 'error');
      } else if (text === '') {
        if (last !== null) start(last);
      } else if (!start(text)) {
        if (store.getState().tier === 'live') void sendToRhino(text);
        else log(`${text} needs the model open in Rhino`, 'error');
      }
    },
  };
}
