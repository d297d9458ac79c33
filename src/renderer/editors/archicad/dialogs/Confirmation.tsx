import { ConfirmDialog } from '../chrome/ConfirmDialog';
import { useArchicad, useArchicadSelector } from '../editorContext';
import type { ConfirmRequest } from '../editorTypes';

/** Asks what the store's `confirm` wants to know. */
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
let asked = 0;

/** Each question has a dialog of its own, so that none is held up by the one before. */
function numberOf(request: ConfirmRequest): number {
  const number = numbers.get(request) ?? ++asked;
  numbers.set(request, number);
  return number;
}
