import { useEffect, useState } from 'react';
import { Owner } from '../../shared/lifecycle';
import type { DialogRequest } from '../../shared/pageWire';
import { FileDialogWindow } from './FileDialogWindow';

/** Shows the file dialogs that the shell requests, one at a time and above everything else. */
export function FileDialogs() {
  const [requests, setRequests] = useState<readonly DialogRequest[]>([]);

  useEffect(() => {
    const owner = new Owner('file dialogs');
    owner.own(
      dolvaShell.onDialog((request) => {
        // The dialog would open behind a web page in full screen.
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
