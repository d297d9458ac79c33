import { existsSync } from 'node:fs';
import { basename, dirname, extname, join } from 'node:path';
import type { ArchicadProjectAnswer, ArchicadProjectRequest } from '../../../shared/cad/archicad/link';
import { isRecord } from '../../../shared/isRecord';
import type { ShellDialogs, ShellWindow } from '../../../shell/shell';
import { expandUserPath } from '../../agent/paths/expandUserPath';
import { ArchicadBridgeError, tapirCall, withArchicadLock } from '../bridge';
import type { ArchicadEdits, ArchicadFacts, ArchicadInstances, ArchicadJournals } from '../parts';
import { archicadEditFailure, type ContextParts, findProject } from './editContext';
import { refusalMessage } from './replies';

const COMMAND_MS = 120_000;
const LONG_MS = 600_000;

const FILTERS = [{ name: 'Archicad project', extensions: ['pln'] }];
const ACTIONS: readonly unknown[] = ['new', 'open', 'saveAs', 'teamwork'];

interface ProjectFileParts extends ContextParts {
  readonly instances: ArchicadInstances;
  readonly journals: ArchicadJournals;
  readonly dialogs: ShellDialogs;
}

type ProjectFileActions = Pick<ArchicadEdits, 'saveArchicadProject' | 'archicadProjectFileAction'>;

export function createProjectFileActions(
  facts: Pick<ArchicadFacts, 'home' | 'env' | 'agentWork'>,
  parts: ProjectFileParts,
): ProjectFileActions {
  const { instances, journals, dialogs } = parts;
  const expand = (path: string) => expandUserPath(path, facts.home, facts.env);

  /** The project is clean only when its journal knows it. */
  const mayBeUnsaved = async (file: string) =>
    (await journals.runningJournal(file)?.version())?.modified !== false;

  const runProjectFileAction = async (
    file: string,
    { action, save }: ArchicadProjectRequest,
    chosen: string | null,
  ): Promise<ArchicadProjectAnswer> => {
    const found = await findProject(file, facts, parts, 'try again once it finishes');
    if (!found.ok) return found.outcome;
    if (action !== 'teamwork' && chosen === null) return { status: 'canceled' };
    if (action === 'open' && chosen !== null) {
      const { problem, fileVersion, archicad } = await instances.archicadVersionCheck(chosen, null);
      if (problem !== null) return { status: 'failed', code: 'newer_archicad', message: problem };
      const running = (await instances.archicadHolder(file))?.archicad ?? null;
      if (fileVersion !== null && archicad && running !== null && archicad.version !== running) {
        return { status: 'ok', path: chosen, archicad: archicad.version };
      }
    }
    const { port } = found.holder;
    try {
      await withArchicadLock(
        port,
        async () => {
          if (save === true && action !== 'saveAs') await run(port, 'SaveProject');
          if (action === 'new') await run(port, 'NewProject');
          if (action === 'new' || action === 'saveAs') {
            await run(port, 'SaveProject', { projectPath: chosen });
          } else if (action === 'open') {
            await run(port, 'OpenProject', { projectFilePath: chosen }, LONG_MS);
          } else {
            await run(port, 'TeamworkSend', {}, LONG_MS);
            await run(port, 'TeamworkReceive', {}, LONG_MS);
          }
        },
        'high',
      );
    } catch (error) {
      return failureOf(error, 'Archicad did not do it.');
    }
    // What came from the server is others' work, which a check after an edit would take for the editor's.
    if (action === 'teamwork') await journals.runningJournal(file)?.check('read');
    return { status: 'ok', ...(chosen !== null && { path: chosen }) };
  };

  return {
    async saveArchicadProject(path) {
      const found = await findProject(expand(path), facts, parts, 'save once it finishes');
      if (!found.ok) return found.outcome;
      const { port } = found.holder;
      try {
        await withArchicadLock(port, () => run(port, 'SaveProject'), 'high');
        return { status: 'ok' };
      } catch (error) {
        return failureOf(error, 'Archicad did not save.');
      }
    },

    async archicadProjectFileAction(window, path, request) {
      if (typeof path !== 'string' || !isRecord(request) || !ACTIONS.includes(request.action)) {
        return { status: 'failed', code: 'bad_request', message: 'Unknown project action.' };
      }
      const file = expand(path);
      const { action, save } = request;
      if ((action === 'new' || action === 'open') && save !== true && (await mayBeUnsaved(file))) {
        return { status: 'unsaved', message: `${basename(file)} may have changes that are not saved.` };
      }
      const chosen = action === 'teamwork' ? null : await chooseFile(dialogs, window, file, action);
      return runProjectFileAction(file, request, chosen);
    },
  };
}

async function run(
  port: number,
  command: string,
  parameters: Readonly<Record<string, unknown>> = {},
  timeoutMs = COMMAND_MS,
): Promise<void> {
  const refusal = refusalMessage(await tapirCall(port, command, parameters, timeoutMs));
  if (refusal !== null) throw new ArchicadBridgeError('command_failed', command, refusal);
}

function failureOf(error: unknown, fallback: string) {
  const failure = archicadEditFailure(error);
  if (failure.status !== 'failed') return failure;
  const text = error instanceof ArchicadBridgeError ? error.reason : failure.message;
  return { ...failure, message: text || fallback };
}

async function chooseFile(
  dialogs: ShellDialogs,
  window: ShellWindow | null,
  file: string,
  action: 'new' | 'open' | 'saveAs',
): Promise<string | null> {
  const folder = dirname(file);
  if (action === 'open') {
    const [chosen] = await dialogs.open(window, {
      title: 'Open in Archicad',
      defaultPath: folder,
      filters: FILTERS,
      files: true,
      folders: false,
      several: false,
      createFolder: false,
      packagesAsFolders: false,
    });
    return chosen ?? null;
  }
  const title = action === 'new' ? 'New Archicad project' : 'Save As';
  const name = action === 'new' ? 'Untitled.pln' : `${basename(file, extname(file))} copy.pln`;
  let defaultPath = join(folder, name);
  for (;;) {
    const chosen = await dialogs.save(window, { title, defaultPath, filters: FILTERS, confirmLabel: 'Save' });
    if (chosen === null || /\.pln$/i.test(chosen)) return chosen;
    defaultPath = `${chosen}.pln`;
    // The dialog asked about another name before it overwrites, so it has to ask about this one.
    if (!existsSync(defaultPath)) return defaultPath;
  }
}
