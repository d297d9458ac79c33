import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { isRecord } from '../../../shared/isRecord';
import { archicadCall } from '../bridge';
import { TAPIR_MISSING } from '../waitTexts';

export interface IfcExport {
  readonly port: number;
  readonly folder: string;
  /** Path of the IFC file to write, inside `folder`. */
  readonly target: string;
}

export type ExportFailure = { readonly status: 'failed' | 'app_missing'; readonly message: string };

const SAVE_REFUSED = -2130312312;

const CHECK_MS = 5000;
const LIST_MS = 15_000;
const EXPORT_MS = 600_000;

/** Makes the running Archicad write the whole project as IFC. Returns null, or the failure. */
export async function exportArchicadIfc(
  { port, folder, target }: IfcExport,
  progress: (message: string) => void,
): Promise<ExportFailure | null> {
  const call = async (command: string, parameters: object, timeoutMs: number): Promise<unknown> =>
    archicadCall(port, { command, parameters: { ...parameters } }, timeoutMs);
  const addOnCommand = (commandName: string) => ({ commandNamespace: 'TapirCommand', commandName });
  const execute = (commandName: string, addOnCommandParameters: object, timeoutMs: number) => {
    const parameters = { addOnCommandId: addOnCommand(commandName), addOnCommandParameters };
    return call('API.ExecuteAddOnCommand', parameters, timeoutMs);
  };

  const check = { addOnCommandId: addOnCommand('IFCFileOperation') };
  const available = await call('API.IsAddOnCommandAvailable', check, CHECK_MS).catch(() => null);
  if (member(available, 'succeeded') !== true || member(available, 'result', 'available') !== true) {
    return { status: 'app_missing', message: TAPIR_MISSING };
  }

  await mkdir(folder, { recursive: true });
  progress('Exporting IFC from Archicad…');
  const translators = await execute('GetIFCExportTranslators', {}, LIST_MS).catch(() => null);
  const translatorName = chooseTranslator(member(translators, ...RESPONSE, 'translators'));
  const reply = await execute(
    'IFCFileOperation',
    {
      method: 'save',
      ifcFilePath: target,
      fileType: 'ifc',
      ...(translatorName !== undefined && { translatorName, elementsToExport: 'EntireProject' }),
    },
    EXPORT_MS,
  ).catch((error: Error) => ({ succeeded: false, error: { message: error.message } }));

  const refusal = member(reply, ...RESPONSE, 'error');
  if (member(reply, 'succeeded') === true && refusal === undefined && existsSync(target)) return null;
  const code = member(refusal, 'code') ?? member(reply, 'error', 'code');
  const detail =
    member(refusal, 'message') ?? member(reply, 'error', 'message') ?? 'Archicad did not write the IFC';
  return {
    status: 'failed',
    message:
      code === SAVE_REFUSED
        ? `The 3D model did not open because Archicad refused to save it (${detail}). Archicad refuses every save while it runs without a licence: its window then says that save is disabled. Start Archicad with a licence, then press Retry.`
        : `IFC export failed: ${detail}. You can export an IFC from Archicad yourself and open that file.`,
  };
}

const RESPONSE = ['result', 'addOnCommandResponse'];

function member(value: unknown, ...keys: readonly string[]): unknown {
  return keys.reduce((at, key) => (isRecord(at) ? at[key] : undefined), value);
}

/** Prefers the general translator, which writes every kind of element. */
function chooseTranslator(translators: unknown): string | undefined {
  const names = (Array.isArray(translators) ? translators : [])
    .map((translator) => member(translator, 'name'))
    .filter((name) => typeof name === 'string');
  return names.find((name) => /general/i.test(name)) ?? names[0];
}
