import { ConfirmActionDialog } from '../../../kit/ConfirmActionDialog';
import { useArchicad, useArchicadSelector } from '../editorContext';

export function ConfirmDialog() {
  const { store } = useArchicad();
  const request = useArchicadSelector((state) => state.confirm);
  if (!request) return null;
  // While one question's action runs, another may be asked.
  const close = () => store.setState(({ confirm }) => (confirm === request ? { confirm: null } : {}));
  const { onConfirm, ...texts } = request;
  return (
    <ConfirmActionDialog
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
