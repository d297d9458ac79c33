import { toast } from 'sonner';
import { toastButton } from '../../kit/notices/toastButton';
import { fileNameOf } from '../../kit/text/text';
import type { StillCurrent } from '../backend/turns';
import { fillProjectTemplateWithToast } from '../projectTemplates/fillProjectTemplate';

export interface ProjectOpening {
  readonly open: (path: string) => Promise<void>;
  /** Whether the same user is still signed in. */
  readonly isSameUser: StillCurrent;
  /** Whether no folder was opened or closed since the user asked for the new one. */
  readonly isAwaited: StillCurrent;
}

/**
 * Asks for a location, creates the folder with its starter files, and opens it. A template may load for
 * minutes. If the user works in another folder by then, the new one is only offered.
 */
export async function createProjectFolder(
  templateId: string,
  { open, isSameUser, isAwaited }: ProjectOpening,
): Promise<void> {
  const made = await dolva.dialogs.createProjectFolder({ defaultName: 'New project', template: templateId });
  switch (made.status) {
    case 'canceled':
      return;
    case 'error':
      toast.error(`Could not create the folder: ${made.message}`);
      return;
    case 'exists':
      toast(
        'That folder already exists.',
        toastButton('Open it', () => void open(made.path)),
      );
      return;
    case 'created': {
      if (made.templateError) {
        toast.error(`The folder was created, but not all of its starter files: ${made.templateError}`);
      }
      const { failed } = await fillProjectTemplateWithToast(made.path, made.files, templateId).catch(() => ({
        failed: made.files,
      }));
      if (!isSameUser()) return;
      if (failed.length > 0) toast.warning(emptyFilesWarning(failed));
      if (isAwaited()) {
        await open(made.path);
        return;
      }
      toast.message(
        `“${fileNameOf(made.path)}” is ready.`,
        toastButton('Open it', () => void open(made.path)),
      );
    }
  }
}

function emptyFilesWarning(names: readonly string[]): string {
  const [are, them] = names.length === 1 ? ['is', 'it'] : ['are', 'them'];
  return `Could not download the template, so ${names.join(', ')} ${are} empty. Open ${them} in the application instead.`;
}
