import { toast } from 'sonner';
import type { DownloadNotice } from '../../../../shared/webViewWire';
import { showInFolder } from '../../../app/files/showInFolder';
import { fileNameOf } from '../../../kit/text/text';

/** Shows a toast for a download, and updates it until the download has ended. */
export function showDownload({ id, name, state, percent, path }: DownloadNotice): void {
  switch (state) {
    case 'running':
      toast.loading(`Downloading ${name}${percent === null ? '' : ` – ${percent} %`}`, { id });
      return;
    case 'saved': {
      const saved = path ?? name;
      const action = { label: 'Show in folder', onClick: () => showInFolder(saved) };
      toast.success(`Saved ${fileNameOf(saved)}`, { id, action });
      return;
    }
    case 'failed':
      toast.error(`${name} could not be downloaded.`, { id });
      return;
    default:
      state satisfies never;
  }
}
