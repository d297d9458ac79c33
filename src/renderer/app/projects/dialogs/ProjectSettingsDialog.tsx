import { Folder } from 'lucide-react';
import { type FormEvent, type RefObject, useEffect, useId, useRef, useState } from 'react';
import { toast } from 'sonner';
import { useStore } from 'zustand';
import type { ProjectSummary } from '../../../../shared/protocol/rest';
import { GlassInput, GlassTextarea } from '../../../kit/controls/Field';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '../../../kit/dialogs/Dialog';
import { offerUndo } from '../../../kit/notices/offerUndo';
import { middleEllipsis } from '../../../kit/text/text';
import { useFocusOnShow } from '../../../kit/useFocusOnShow';
import { userErrorMessage } from '../../backend/userErrorMessage';
import { showInFolder } from '../../files/showInFolder';
import { UiSettingsStore, usePageDialog } from '../../settings/UiSettingsStore';
import { ProjectsStore } from '../ProjectsStore';
import { DialogError } from './DialogError';

const PATH_LENGTH = 52;

type TextField = 'name' | 'instructions';

/** A field that the user has changed. */
interface EditedText {
  /** The saved text when the user began to change it. Another user may have saved a newer one since. */
  readonly began: string;
  readonly text: string;
}

/** The changed fields. All others show the saved text and are not sent, so that they can't undo anything. */
type ProjectEdits = Readonly<Partial<Record<TextField, EditedText>>>;

/** Edits the name of a project and its instructions to the agent, and shows its folder. */
export function ProjectSettingsDialog() {
  const id = usePageDialog('projectSettings')?.projectId ?? null;
  const project = useStore(ProjectsStore, ({ projects }) => projects.find((item) => item.id === id));
  const [saving, setSaving] = useState(false);
  const typed = useRef<ProjectEdits>(null);
  const { openDialog, closeDialog } = UiSettingsStore.getState();
  const close = () => {
    typed.current = null;
    closeDialog('projectSettings');
  };
  /**
   * Closes the dialog without saving. Offers to undo this, because a key press or a click outside is enough
   * to trigger it.
   */
  const leave = () => {
    const edits = typed.current;
    close();
    if (id === null || !edits) return;
    const bringBack = () => {
      typed.current = edits;
      openDialog({ kind: 'projectSettings', projectId: id });
    };
    offerUndo('Closed without saving your changes', bringBack);
  };
  return (
    <Dialog open={project !== undefined} onOpenChange={(open) => !open && !saving && leave()}>
      <DialogContent className="sm:max-w-[520px]" aria-describedby={undefined} showCloseButton={!saving}>
        <DialogHeader>
          <DialogTitle>Project settings</DialogTitle>
        </DialogHeader>
        {project && (
          <ProjectForm
            key={project.id}
            project={project}
            typed={typed}
            saving={saving}
            onSaving={setSaving}
            onSaved={close}
          />
        )}
      </DialogContent>
    </Dialog>
  );
}

interface ProjectFormProps {
  readonly project: ProjectSummary;
  /** Unsaved changes, or null if there are none. */
  readonly typed: RefObject<ProjectEdits | null>;
  readonly saving: boolean;
  readonly onSaving: (saving: boolean) => void;
  readonly onSaved: () => void;
}

function ProjectForm({ project, typed, saving, onSaving, onSaved }: ProjectFormProps) {
  const [edits, setEdits] = useState<ProjectEdits>(typed.current ?? {});
  useEffect(() => {
    typed.current = Object.keys(edits).length === 0 ? null : edits;
  }, [typed, edits]);
  useEffect(() => {
    // The texts may have been changed on another computer since the project was opened.
    void ProjectsStore.getState().readProject(project.id);
  }, [project.id]);
  const name = edits.name?.text ?? project.name;
  const instructions = edits.instructions?.text ?? project.instructions ?? '';
  const change = (field: TextField, text: string) =>
    setEdits(({ [field]: edit, ...others }) => {
      const began = edit?.began ?? project[field] ?? '';
      return text === began ? others : { ...others, [field]: { began, text } };
    });
  const [error, setError] = useState<string | null>(null);
  const id = useId();
  const readOnly = project.role === 'member';
  const canSave = !readOnly && !saving && name.trim() !== '';
  const nameField = useFocusOnShow(saving);

  async function save(event: FormEvent) {
    event.preventDefault();
    if (!canSave) return;
    onSaving(true);
    setError(null);
    try {
      const isChanged = Object.keys(edits).length > 0;
      if (isChanged) {
        await ProjectsStore.getState().updateProject(project.id, {
          ...(edits.name && { name: name.trim() }),
          ...(edits.instructions && { instructions }),
        });
      }
      onSaved();
      if (isChanged) toast.success('Project updated');
    } catch (failure) {
      setError(userErrorMessage(failure));
    } finally {
      onSaving(false);
    }
  }

  return (
    <form className="flex flex-col gap-4" onSubmit={save} data-user-only>
      <div className="flex flex-col gap-1.5">
        <label htmlFor={`${id}name`}>Name</label>
        <GlassInput
          ref={nameField}
          id={`${id}name`}
          disabled={saving || readOnly}
          value={name}
          onChange={(event) => change('name', event.target.value)}
        />
      </div>
      <div className="flex flex-col gap-1.5">
        <label htmlFor={`${id}instructions`}>
          Instructions <span className="text-ink-3">(optional)</span>
        </label>
        <GlassTextarea
          id={`${id}instructions`}
          rows={4}
          placeholder="Units are millimetres. Keep IFC4 schema. Never modify files under /archive."
          disabled={saving || readOnly}
          value={instructions}
          onChange={(event) => change('instructions', event.target.value)}
        />
        {readOnly && (
          <span className="text-ink-3 text-sm">
            Only the project owner can change the name and instructions.
          </span>
        )}
      </div>
      <ProjectFolder projectId={project.id} />
      <DialogError message={error} />
      {!readOnly && (
        <DialogFooter>
          <GlassButton
            type="submit"
            size="sm"
            variant="primary"
            className="min-w-28"
            disabled={!canSave}
            busy={saving}
            busyLabel="Saving…"
          >
            Save changes
          </GlassButton>
        </DialogFooter>
      )}
    </form>
  );
}

function ProjectFolder({ projectId }: { readonly projectId: string }) {
  const path = useStore(ProjectsStore, (state) =>
    state.localSources(projectId).find(({ kind }) => kind === 'folder'),
  )?.path;
  if (!path) return null;
  return (
    <div className="flex flex-col gap-1.5">
      Folder
      <div className="flex items-center gap-2 rounded-md bg-sunken py-1 pr-1 pl-2.5">
        <Folder aria-hidden="true" className="size-4 shrink-0 text-ink-3" />
        <span className="selectable min-w-0 flex-1 truncate" title={path}>
          {middleEllipsis(path, PATH_LENGTH)}
        </span>
        <GlassButton size="xs" onClick={() => showInFolder(path)}>
          Show
        </GlassButton>
      </div>
      <p className="text-ink-3 text-sm">
        The project is this folder. To work in another one, open it from the Start page.
      </p>
    </div>
  );
}
