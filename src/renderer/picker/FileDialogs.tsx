import { useEffect, useState } from 'react';
import { Owner } from '../../shared/lifecycle';
import type { DialogRequest } from '../../shared/pageWire';
import { FileDialogWindow } from './FileDialogWindow';

/** Draws the file dialogs that the shell asks for, one at a time, above everything else. */
export function FileDialogs() {
  const [requests, setRequests] = useState<readonly DialogRequest[]>([]);

  useEffect(() => {
    const owner = new Owner('file dialogs');
    owner.own(
      dolvaShell.onDialog((request) => {
        // It would open behind a web page that fills the screen.
        if (document.fullscreenElement) void document.exitFullscreen();
        setRequests((waiting) => [...waiting, request]);
      }),
    );
    owner.own(dolvaShell.onDialogGone((id) => setRequests((waiting) => without(waiting, id))));
    return owner.end;
  }, []);

  const [request] = requests;
  if (!request) return null;
  return (
    <FileDialogWindow
      key={request.id}
      request={request}
      onAnswer={(paths) => {
        dolvaShell.answerDialog(request.id, paths);
        setRequests((waiting) => without(waiting, request.id));
      }}
    />
  );
}

function without(requests: readonly DialogRequest[], id: number): readonly DialogRequest[] {
  return requests.filter((request) => request.id !== id);
}
