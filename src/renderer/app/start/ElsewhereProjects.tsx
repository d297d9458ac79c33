import type { ProjectSummary } from '../../../shared/protocol/rest';
import { FileIcon } from '../../kit/fileIcons/FileIcon';
import { contentLanguage } from '../../kit/text/contentLanguage';

export interface ElsewhereProjectsProps {
  readonly projects: readonly ProjectSummary[];
  onChooseFolder(project: ProjectSummary): void;
}

/** Lists the projects that no folder on this computer opens, such as those of an invitation. */
export function ElsewhereProjects({ projects, onChooseFolder }: ElsewhereProjectsProps) {
  return (
    <section aria-label="Projects without a folder here" className="pt-8 pb-16">
      <h2 className="mb-2 h-6 font-medium text-ink-2">
        Without a folder here <span className="text-ink-3 tabular-nums">{projects.length}</span>
      </h2>
      <ul className="divide-y overflow-hidden rounded-xl border bg-surface">
        {projects.map((project) => (
          <li key={project.id}>
            <button
              type="button"
              className="focus-inset flex h-13 w-full items-center gap-3 px-4 text-left transition-colors hover:bg-hover active:bg-pressed"
              onClick={() => onChooseFolder(project)}
            >
              <FileIcon kind="folder" className="size-6 opacity-70" />
              <span {...contentLanguage} className="min-w-0 flex-1 truncate font-medium text-md">
                {project.name}
              </span>
              <span className="shrink-0 text-ink-2 text-sm">Choose its folder…</span>
            </button>
          </li>
        ))}
      </ul>
    </section>
  );
}
