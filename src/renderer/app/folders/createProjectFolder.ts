import { toast } from 'sonner';
import { toastButton } from '../../kit/toastButton';
import { fillProjectTemplateWithToast } from '../projectTemplates/fillProjectTemplate';

/** Asks for a location, creates the folder with its starter files, and opens it. */
export async function createProjectFolder(
  templateId: string,
  open: (path: string) => Promise<void>,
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
      if (failed.length > 0) toast.warning(emptyFilesWarning(failed));
      await open(made.path);
    }
  }
}

function emptyFilesWarning(names: readonly string[]): string {
  const [are, them] = names.length === 1 ? ['is', 'it'] : ['are', 'them'];
  return `Could not download the template, so ${names.join(', ')} ${are} empty. Open ${them} in the application instead.`;
}
