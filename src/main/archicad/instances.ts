import type { AddonVersion, ArchicadDocument } from '../../shared/cad/archicad/link';
import { classifyArchicadPlugin } from '../../shared/cad/archicad/plugin';
import { isRecord } from '../../shared/isRecord';
import { filledOr } from '../../shared/read';
import { DocumentHolders, type PortReport } from '../cad/DocumentHolders';
import { resolveDocuments, sameDocument } from '../cad/documents';
import { scanPorts } from '../cad/requests/portRequest';
import {
  ARCHICAD_PORTS,
  ArchicadBridgeError,
  type ArchicadReply,
  type ArchicadWait,
  addOnRequest,
  archicadCall,
  archicadRefusing,
  archicadWaitOf,
  tapirCall,
  withArchicadLock,
} from './bridge';
import type { ArchicadFacts } from './facts';
import { type ArchicadVersionCheck, archicadVersionCheck, launchArchicad } from './opening/installs';
import { ANSWER_DIALOG, LONG_TASK_RUNS } from './waitTexts';

const PRODUCT_MS = 6000;
const PROJECT_MS = 15_000;
const ADDON_MS = 5000;
const LOADED_PRODUCT_MS = 2000;
const LOADED_ADDON_MS = 3000;
const ADDON_FRESH_MS = 60_000;

const NO_PROJECT_OR_REFUSING = 4001;

interface KnownAddon {
  readonly addon: AddonVersion;
  readonly readAt: number;
}

const askProduct = (port: number, timeoutMs: number) =>
  archicadCall(port, { command: 'API.GetProductInfo' }, timeoutMs);

function majorVersionOf({ result }: ArchicadReply): number | null {
  const version = Number(result?.version);
  return Number.isFinite(version) && version > 0 ? version : null;
}

type ProjectState = Pick<
  ArchicadInstance,
  'tapir' | 'busy' | 'wait' | 'empty' | 'projectPath' | 'projectName'
>;

const SILENT: ProjectState = {
  tapir: false,
  busy: false,
  wait: null,
  empty: false,
  projectPath: null,
  projectName: null,
};
const EMPTY: ProjectState = { ...SILENT, tapir: true, empty: true };
const busyWith = (wait: ArchicadWait, tapir: boolean): ProjectState => ({
  ...SILENT,
  tapir,
  busy: true,
  wait,
});

/** Derives the state from an error response. Returns null if the error says nothing about it. */
function stateInRefusal(reply: ArchicadReply): ProjectState | null {
  if (archicadRefusing(reply)) return busyWith(archicadWaitOf(reply.error?.message), true);
  return reply.error?.code === NO_PROJECT_OR_REFUSING ? EMPTY : null;
}

async function askProject(port: number): Promise<ProjectState> {
  const reply = await archicadCall(port, addOnRequest('GetProjectInfo'), PROJECT_MS).catch(() => null);
  if (!reply) return busyWith({ reason: 'task', dialog: null }, false);
  if (reply.succeeded !== true) return stateInRefusal(reply) ?? SILENT;
  const project = reply.result?.addOnCommandResponse;
  if (!isRecord(project) || project.error) return SILENT;
  return {
    ...SILENT,
    tapir: true,
    projectPath: filledOr(project.projectPath, null) ?? filledOr(project.projectLocation, null),
    projectName: filledOr(project.projectName, null),
  };
}

type Report = PortReport<{ readonly port: number }> | null;

/** Asks the Archicad on one port whether it has the project open. Returns null if there is none. */
async function askWhetherOpen(
  port: number,
  path: string,
  note: (project: NonNullable<ArchicadInstance['lastProject']>) => void,
): Promise<Report> {
  try {
    const project = await tapirCall(port, 'GetProjectInfo', {}, PROJECT_MS);
    const open = filledOr(project.projectPath, filledOr(project.projectLocation, null));
    await resolveDocuments([open]);
    note({ path: open, name: filledOr(project.projectName, null) });
    return sameDocument(open, path) ? { status: 'open', holder: { port } } : { status: 'closed' };
  } catch (error) {
    if (!(error instanceof ArchicadBridgeError)) throw error;
    switch (error.code) {
      case 'user_input':
        return { status: 'waiting', message: ANSWER_DIALOG };
      case 'timeout':
        return { status: 'unreachable', message: LONG_TASK_RUNS };
      case 'unreachable':
        return error.isLost ? askAfterLostAnswer(port) : null;
      default:
        // Archicad runs without a project or without the add-on.
        return { status: 'closed' };
    }
  }
}

async function askAfterLostAnswer(port: number): Promise<Report> {
  const reply = await askProduct(port, PRODUCT_MS).catch(() => null);
  const isArchicad = reply && (reply.succeeded || archicadRefusing(reply));
  return isArchicad ? { status: 'unreachable', message: LONG_TASK_RUNS } : null;
}

/** A running instance of Archicad. */
export interface ArchicadInstance {
  readonly port: number;
  /** Major version of Archicad, or null if unknown. */
  readonly archicad: number | null;
  /** Whether the add-on responds, or would respond if Archicad were not busy. */
  readonly tapir: boolean;
  readonly busy: boolean;
  readonly wait: ArchicadWait | null;
  /** While Archicad is busy: the project that it had open when it last responded. */
  readonly lastProject: { readonly path: string | null; readonly name: string | null } | null;
  /** Whether Archicad is running without a project. */
  readonly empty: boolean;
  readonly addon: AddonVersion | null;
  readonly projectPath: string | null;
  readonly projectName: string | null;
}

/** The Archicad that has a project open. */
export interface ArchicadHolder {
  readonly port: number;
  readonly addon: AddonVersion | null;
}

export interface LoadedAddon {
  readonly archicad: number | null;
  readonly port: number;
  readonly version: string;
  readonly ok: boolean;
}

/** Finds running and installed instances of Archicad. */
export interface ArchicadInstances {
  archicadInstances(): Promise<readonly ArchicadInstance[]>;
  /** Finds the Archicad that has a project open. To read or change the project, call `whileOpen` on it. */
  readonly projects: DocumentHolders<ArchicadHolder>;
  /** Returns the major version of the Archicad that has the project open. */
  archicadVersionWith(path: string): Promise<number | null>;
  archicadDocuments(): Promise<readonly ArchicadDocument[]>;
  archicadAddonOf(port: number): Promise<AddonVersion | null>;
  forgetAddon(port: number): void;
  /** Returns the add-ons that respond, for the settings. */
  archicadAddonsLoaded(): Promise<readonly LoadedAddon[]>;
  archicadVersionCheck(path: string, fileVersion: number | null): Promise<ArchicadVersionCheck>;
  /**
   * Opens the project in Archicad and brings it to the front. Returns null, or an error message for the user.
   */
  showInArchicad(path: string): Promise<string | null>;
}

export function createArchicadInstances(
  facts: ArchicadFacts,
  ports: readonly number[] = ARCHICAD_PORTS,
): ArchicadInstances {
  const lastProjects = new Map<number, NonNullable<ArchicadInstance['lastProject']>>();
  const addons = new Map<number, KnownAddon>();

  const knownAddon = (port: number) => addons.get(port)?.addon ?? null;

  /** Returns null if the add-on reports no version. Throws if it doesn't respond. */
  const readAddon = async (port: number, timeoutMs: number): Promise<AddonVersion | null> => {
    const known = addons.get(port);
    if (known && Date.now() - known.readAt < ADDON_FRESH_MS) return known.addon;
    const version = filledOr((await tapirCall(port, 'GetAddOnVersion', {}, timeoutMs)).version, null);
    if (version === null) return null;
    const addon = classifyArchicadPlugin(version);
    addons.set(port, { addon, readAt: Date.now() });
    return addon;
  };

  const archicadAddonOf = (port: number) => readAddon(port, ADDON_MS).catch(() => knownAddon(port));

  const readInstance = async (port: number): Promise<ArchicadInstance | null> => {
    const product = await askProduct(port, PRODUCT_MS).catch(() => null);
    if (!product) {
      lastProjects.delete(port);
      return null;
    }
    const state = product.succeeded === true ? await askProject(port) : stateInRefusal(product);
    if (!state) return null;
    const { tapir, busy, empty, projectPath: path, projectName: name } = state;
    await resolveDocuments([path]);
    if (!busy) {
      if (path === null && name === null) lastProjects.delete(port);
      else lastProjects.set(port, { path, name });
    }
    return {
      port,
      archicad: majorVersionOf(product),
      ...state,
      lastProject: busy ? (lastProjects.get(port) ?? null) : null,
      addon: tapir && !busy && !empty ? await archicadAddonOf(port) : knownAddon(port),
    };
  };

  const archicadInstances = () => scanPorts(ports, readInstance);

  const ask = async (port: number, path: string): Promise<PortReport<ArchicadHolder> | null> => {
    const report = await askWhetherOpen(port, path, (project) => lastProjects.set(port, project));
    // Archicad has ended. Another one, with another add-on, may start on this port.
    if (!report) addons.delete(port);
    return report?.status === 'open'
      ? { status: 'open', holder: { port, addon: await archicadAddonOf(port) } }
      : report;
  };
  const projects = new DocumentHolders<ArchicadHolder>({ ports, ask, withLock: withArchicadLock });

  const archicadVersionWith = async (path: string): Promise<number | null> => {
    const held = await projects.find(path);
    if (held.status !== 'open') return null;
    return askProduct(held.holder.port, PRODUCT_MS).then(majorVersionOf, () => null);
  };

  return {
    archicadInstances,
    projects,
    archicadVersionWith,
    archicadAddonOf,
    forgetAddon: (port) => void addons.delete(port),
    archicadAddonsLoaded: () =>
      scanPorts(ports, async (port) => {
        const product = await askProduct(port, LOADED_PRODUCT_MS);
        const addon = product.succeeded === true && (await readAddon(port, LOADED_ADDON_MS));
        if (!addon) return null;
        return { archicad: majorVersionOf(product), port, version: addon.version, ok: addon.ok };
      }),
    archicadDocuments: async () =>
      (await archicadInstances()).map(({ port, archicad, projectPath, projectName, addon, busy }) => ({
        port,
        archicad,
        path: projectPath,
        name: projectName,
        addon,
        busy,
      })),
    archicadVersionCheck: (path, fileVersion) => archicadVersionCheck(facts, path, fileVersion),
    async showInArchicad(file) {
      const check = await archicadVersionCheck(facts, file, await archicadVersionWith(file));
      return check.problem ?? (await launchArchicad(facts, file, check, { foreground: true }));
    },
  };
}
