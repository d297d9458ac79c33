import { Folder } from 'lucide-react';
import { type FormEvent, type RefObject, useEffect, useId, useRef, useState } from 'react';
import { toast } from 'sonner';
import { useStore } from 'zustand';
import type { ProjectSummary } from '../../../../shared/protocol/rest';
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '../../../kit/Dialog';
import { GlassInput, GlassTextarea } from '../../../kit/Field';
import { GlassButton } from '../../../kit/GlassButton';
import { middleEllipsis } from '../../../kit/text';
import { toastButton } from '../../../kit/toastButton';
import { useFocusOnShow } from '../../../kit/useFocusOnShow';
import { userErrorMessage } from '../../backend/userErrorMessage';
import { showInFolder } from '../../files/showInFolder';
import { UiSettingsStore, usePageDialog } from '../../settings/UiSettingsStore';
import { ProjectsStore } from '../ProjectsStore';
import { DialogError } from './DialogError';

const PATH_LENGTH = 52;

interface ProjectTexts {
  readonly name: string;
  readonly instructions: string;
}

/** Edits the name of a project and its instructions to the agent, and shows its folder. */
export function ProjectSettingsDialog() {
  const id = usePageDialog('projectSettings')?.projectId ?? null;
  const project = useStore(ProjectsStore, ({ projects }) => projects.find((item) => item.id === id));
  const [saving, setSaving] = useState(false);
  const typed = useRef<ProjectTexts>(null);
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
    const texts = typed.current;
    close();
    if (id === null || !texts) return;
    const bringBack = () => {
      typed.current = texts;
      openDialog({ kind: 'projectSettings', projectId: id });
    };
    toast.message('Closed without saving your changes', toastButton('Undo', bringBack));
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
  /** Unsaved content of the fields, or null if nothing has changed. */
  readonly typed: RefObject<ProjectTexts | null>;
  readonly saving: boolean;
  readonly onSaving: (saving: boolean) => void;
  readonly onSaved: () => void;
}

function ProjectForm({ project, typed, saving, onSaving, onSaved }: ProjectFormProps) {
  const [name, setName] = useState(typed.current?.name ?? project.name);
  const saved = project.instructions ?? '';
  const [instructions, setInstructions] = useState(typed.current?.instructions ?? saved);
  useEffect(() => {
    typed.current = name === project.name && instructions === saved ? null : { name, instructions };
  }, [typed, project.name, saved, name, instructions]);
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
      await ProjectsStore.getState().updateProject(project.id, { name: name.trim(), instructions });
      onSaved();
      toast.success('Project updated');
    } catch (failure) {
      setError(userErrorMessage(failure));
    } finally {
      onSaving(false);
    }
  }

  return (
    <form className="flex flex-col gap-4" onSubmit={save}>
      <div className="flex flex-col gap-1.5">
        <label htmlFor={`${id}name`}>Name</label>
        <GlassInput
          ref={nameField}
          id={`${id}name`}
          disabled={saving || readOnly}
          value={name}
          onChange={(event) => setName(event.target.value)}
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
          onChange={(event) => setInstructions(event.target.value)}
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
