import { createStore } from 'zustand/vanilla';
import type { TerminalChunk } from '../../../shared/records/tools';

const MAX_CHARACTERS = 200_000;
const MAX_CALLS = 200;

export interface ToolOutputs {
  /** Output of each tool call. The call with the latest output comes last. */
  readonly outputByCall: Readonly<Record<string, string>>;
  push(chunk: Pick<TerminalChunk, 'call_id' | 'data'>): void;
}

export const ToolOutputStore = createStore<ToolOutputs>()((set) => {
  // A map keeps the order in which the calls were written. An object sorts ids that look like numbers.
  const texts = new Map<string, string>();
  return {
    outputByCall: {},
    push({ call_id, data }) {
      const text = (texts.get(call_id) ?? '') + cleanTerminalText(data);
      texts.delete(call_id);
      texts.set(call_id, text.length > MAX_CHARACTERS ? `…${text.slice(-MAX_CHARACTERS)}` : text);
      for (const oldest of texts.keys()) {
        if (texts.size <= MAX_CALLS) break;
        texts.delete(oldest);
      }
      set({ outputByCall: Object.fromEntries(texts) });
    },
  };
});

/** Removes colours and cursor movements, and uses only line feeds as line breaks. */
function cleanTerminalText(data: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these sequences begin with the escape character.
  return data.replace(/\u001b\[[\d;?]*[\x20-\x2f]*[\x40-\x7e]/g, '').replace(/\r\n?/g, '\n');
}

/** Selects the output of a single call, so that a view is only rendered again when that output changes. */
export function toolOutputFor(callId: string): (state: ToolOutputs) => string {
  return (state) => state.outputByCall[callId] ?? '';
}

let subscribed = false;

/** Collects the terminal output for as long as the page is open. Further calls have no effect. */
export function subscribeToolOutput(): void {
  if (subscribed) return;
  subscribed = true;
  dolva.tools.onTerminalData((chunk) => ToolOutputStore.getState().push(chunk));
}
