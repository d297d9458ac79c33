import { toast } from 'sonner';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { toastButton } from '../../../kit/notices/toastButton';
import type { RhinoCommandContext, RhinoCommands, RhinoDocStore } from '../editorTypes';
import { rhinoCommandTable } from './table';

/**
 * Returns the script for typed text. The prefix runs a command without dialogs and by its English name,
 * whatever the language of Rhino.
 */
const scriptOf = (text: string): string => (/\s|^[-_!']/.test(text) ? text : `_-${text}`);

const WORD = /^[\p{L}'’]+[.,;:!?]?$/u;

/**
 * Whether the text looks like a message to the agent, such as "Delete the old tree". Rhino would run each word
 * that is the name of a command, perhaps on the selection.
 */
function isSentence(text: string): boolean {
  const words = text.split(/\s+/);
  return words.length > 2 && words.every((word) => WORD.test(word));
}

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
        void runner.inOrder(() => runner.submit(text) || log(`Unknown input: ${text}`, 'error'));
      } else if (text === '') {
        if (last !== null) start(last);
      } else if (!start(text)) {
        if (store.getState().tier !== 'live') log(`${text} needs the model open in Rhino`, 'error');
        else if (!isSentence(text)) void sendToRhino(text);
        else {
          toast.message(`Run “${text}” as a command?`, {
            description: 'Click the message box to write to Dolva.',
            ...toastButton('Run in Rhino', () => void sendToRhino(text)),
          });
        }
      }
    },
  };
}
