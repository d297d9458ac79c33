import { ConfirmDialog } from '../chrome/ConfirmDialog';
import { useArchicad, useArchicadSelector } from '../editorContext';
import type { ConfirmRequest } from '../editorTypes';

/** Shows the question in the store's `confirm`. */
export function Confirmation() {
  const { store } = useArchicad();
  const request = useArchicadSelector((state) => state.confirm);
  if (!request) return null;
  const close = () => store.getState().closeQuestion(request);
  const { onConfirm, ...texts } = request;
  return (
    <ConfirmDialog
      key={numberOf(request)}
      open
      {...texts}
      onOpenChange={(open) => !open && close()}
      onConfirm={() => {
        close();
        void onConfirm();
      }}
    />
  );
}

const numbers = new WeakMap<ConfirmRequest, number>();
let questionCount = 0;

/**
 * Returns a key for each question. Every question gets a new dialog, so that it doesn't inherit the state of
 * the previous one.
 */
function numberOf(request: ConfirmRequest): number {
  const number = numbers.get(request) ?? ++questionCount;
  numbers.set(request, number);
  return number;
}
