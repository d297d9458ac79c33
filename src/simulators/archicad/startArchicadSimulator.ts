import { existsSync } from 'node:fs';
import { basename, resolve } from 'node:path';
import { isRecord } from '../../shared/isRecord';
import type { ProgramReply, ProgramRequest, SimulatedProgram } from '../frame/program';
import { type RunningProgram, startProgram } from '../frame/startProgram';
import { type BuildingOptions, buildingFor } from '../house/placedBuilding';
import { Archicad, NOT_REGISTERED, Refusal, USER_INPUT } from './Archicad';
import { addOnCommands, officialCommands } from './commands/all';
import type { Project } from './Project';
import { saveProjectFile } from './projectFile';
import { seedProject } from './seed';
import { userActions } from './userActions';
import { type Fields, inLowerCase, recordOf, textOf } from './values';

const PORTS = Array.from({ length: 21 }, (_, index) => 19723 + index);

export interface ArchicadOptions extends BuildingOptions {
  /**
   * Port to listen on; 0 lets the system choose. By default, the first free port in Archicad's range is used.
   */
  readonly port?: number;
  /**
   * Path of the project file, which is created if it doesn't exist. Without a path, the project is untitled.
   */
  readonly project?: string;
  readonly version?: number;
  readonly addOnVersion?: string;
}

export interface ArchicadSimulator extends RunningProgram {
  readonly archicad: Archicad;
  /** The project that is currently open. */
  readonly house: Project;
}

export async function startArchicadSimulator(options: ArchicadOptions = {}): Promise<ArchicadSimulator> {
  const { port, project: path } = options;
  const file = path === undefined ? null : resolve(path);
  const name = file ? basename(file).replace(/\.[^.]+$/, '') : undefined;
  let running: RunningProgram | null = null;
  const archicad = new Archicad(seedProject(file, name, buildingFor(options)), () => {
    // Delayed, so that the response to the command is sent first.
    setTimeout(() => void running?.stop(), 50);
  });
  archicad.version = options.version ?? archicad.version;
  archicad.addOnVersion = options.addOnVersion ?? archicad.addOnVersion;
  if (file && !existsSync(file)) saveProjectFile(file, archicad.version);
  // Large buildings are used for performance measurements, and rewriting all their GUIDs would distort the
  // results.
  const spelled = options.elements !== undefined ? JSON.stringify : inLowerCase;
  running = await startProgram(archicadProgram(archicad, spelled), PORTS, port);
  return {
    ...running,
    archicad,
    get house() {
      return archicad.project;
    },
  };
}

interface Call {
  readonly isAddOn: boolean;
  readonly command: string;
  readonly parameters: Fields;
}

function callIn({ body }: ProgramRequest): Call {
  const { command, parameters } = recordOf(body);
  const name = textOf(command).replace(/^API\./, '');
  if (name !== 'ExecuteAddOnCommand')
    return { isAddOn: false, command: name, parameters: recordOf(parameters) };
  const { addOnCommandId, addOnCommandParameters } = recordOf(parameters);
  const { commandNamespace, commandName } = recordOf(addOnCommandId);
  const prefix = commandNamespace === 'TapirCommand' ? '' : `${textOf(commandNamespace)}.`;
  return {
    isAddOn: true,
    command: prefix + textOf(commandName),
    parameters: recordOf(addOnCommandParameters),
  };
}

const refuse = (code: number, message: string): ProgramReply => ({
  body: { succeeded: false, error: { code, message } },
});

/**
 * Returns a program that serves Archicad's JSON interface. `spelled` serialises the responses of the add-on,
 * which writes GUIDs in a different case.
 */
function archicadProgram(archicad: Archicad, spelled: (answer: Fields) => string): SimulatedProgram {
  const answer = ({ isAddOn, command, parameters }: Call): Fields => {
    archicad.checkFree();
    const run = (isAddOn ? addOnCommands : officialCommands).get(command);
    if (!run) throw new Refusal(NOT_REGISTERED, `The command "${command}" is not registered`);
    // Throws if no project is open: Archicad then refuses every command, even those that don't need a
    // project.
    const { project } = archicad;
    let result: Fields = {};
    try {
      project.change(() => {
        result = run(archicad, parameters);
      });
    } catch (error) {
      if (!isAddOn || !(error instanceof Refusal) || error.code === USER_INPUT) throw error;
      // An error of the add-on is part of its response, and Archicad reports the call as successful.
      result = { error: { code: error.code, message: error.message } };
    }
    return isAddOn ? { addOnCommandResponse: result } : result;
  };
  return {
    name: 'Archicad',
    describe: (request) => callIn(request),
    answer: (request) => {
      if (!isRecord(request.body)) return refuse(USER_INPUT - 1, 'The request isn’t a JSON object');
      try {
        const call = callIn(request);
        const body = { succeeded: true, result: answer(call) };
        const headers = { 'Content-Type': 'application/json' };
        return call.isAddOn ? { headers, body: spelled(body) } : { body };
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        return refuse(error.code, error.message);
      }
    },
    refuse,
    actions: userActions(archicad),
    stop: () => {},
  };
}
