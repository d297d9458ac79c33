import type { NativeStatus } from '../../shared/records/app';
import type { Backend } from '../backend';
import type { AgentServices } from './agent';
import { type ArchicadServices, standInArchicad } from './archicad';
import type { ComputerUseServices } from './computerUse';
import type { ExplorerServices } from './explorer';
import type { FileServices } from './files';
import { type ModelIndexServices, standInModelIndex } from './modelIndex';
import { type ModelLookServices, standInModelLook } from './modelLook';
import type { ModelPreparationServices } from './modelPreparation';
import type { PermissionServices } from './permissions';
import type { ProjectFolderServices } from './projectFolders';
import { type RevitServices, standInRevit } from './revit';
import { type RhinoServices, standInRhino } from './rhino';
import type { RunServices } from './runs';
import { type StartAndQuitServices, standInStartAndQuit } from './startAndQuit';
import type { SyncServices } from './sync';
import type { TerminalServices } from './terminals';
import type { UpdateServices } from './updates';
import type { UserCommandServices } from './userCommands';
import type { WebReadServices } from './webReads';

type BuiltServices = AgentServices &
  RunServices &
  FileServices &
  PermissionServices &
  ComputerUseServices &
  ExplorerServices &
  UserCommandServices &
  TerminalServices &
  WebReadServices &
  ProjectFolderServices &
  ModelPreparationServices &
  SyncServices &
  UpdateServices &
  Backend & { nativeModuleStatus(): Promise<NativeStatus> };

/** Those that still have a stand-in, which answers that the thing is not available. */
type LaterServices = ArchicadServices &
  ModelIndexServices &
  ModelLookServices &
  RevitServices &
  RhinoServices &
  StartAndQuitServices;

/** What the channel handlers, the start and the quit call, gathered from the folders that do the work. */
export type CoreServices = BuiltServices & LaterServices;

export interface CoreFacts {
  readonly home: string;
}

export function standInServices({ home }: CoreFacts): LaterServices {
  return {
    ...standInArchicad(),
    ...standInModelIndex(home),
    ...standInModelLook(),
    ...standInRevit(),
    ...standInRhino(home),
    ...standInStartAndQuit(),
  };
}

/**
 * Lays what is built over the stand-ins. Hand in plain records of functions: the methods of a class
 * instance would be lost on the way.
 */
export function createServices(
  standIns: LaterServices,
  real: BuiltServices & Partial<LaterServices>,
): CoreServices {
  return { ...standIns, ...real };
}
