import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { fieldsOf, recordsOf } from '../../../shared/read';
import { type ArchicadReply, addOnRequest, archicadCall } from '../bridge';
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
  const addOnCommandId = { commandNamespace: 'TapirCommand', commandName: 'IFCFileOperation' };
  const check = { command: 'API.IsAddOnCommandAvailable', parameters: { addOnCommandId } };
  const available = await archicadCall(port, check, CHECK_MS).catch(() => null);
  if (available?.succeeded !== true || available.result?.available !== true) {
    return { status: 'app_missing', message: TAPIR_MISSING };
  }

  await mkdir(folder, { recursive: true });
  progress('Exporting IFC from Archicad…');
  const listed = await archicadCall(port, addOnRequest('GetIFCExportTranslators'), LIST_MS).catch(() => null);
  const translatorName = chooseTranslator(fieldsOf(listed?.result?.addOnCommandResponse).translators);
  const save = {
    method: 'save',
    ifcFilePath: target,
    fileType: 'ifc',
    ...(translatorName !== undefined && { translatorName, elementsToExport: 'EntireProject' }),
  };
  const reply = await archicadCall(port, addOnRequest('IFCFileOperation', save), EXPORT_MS).catch(
    ({ message }: Error): ArchicadReply => ({ succeeded: false, error: { message } }),
  );

  const { error } = fieldsOf(reply.result?.addOnCommandResponse);
  if (reply.succeeded === true && error === undefined && existsSync(target)) return null;
  const refusal = fieldsOf(error);
  const code = refusal.code ?? reply.error?.code;
  const detail = refusal.message ?? reply.error?.message ?? 'Archicad did not write the IFC';
  return {
    status: 'failed',
    message:
      code === SAVE_REFUSED
        ? `The 3D model did not open because Archicad refused to save it (${detail}). Archicad refuses every save while it runs without a licence: its window then says that save is disabled. Start Archicad with a licence, then press Retry.`
        : `IFC export failed: ${detail}. You can export an IFC from Archicad yourself and open that file.`,
  };
}

/** Prefers the general translator, which writes every kind of element. */
function chooseTranslator(translators: unknown): string | undefined {
  const names = recordsOf(translators).flatMap(({ name }) => (typeof name === 'string' ? name : []));
  return names.find((name) => /general/i.test(name)) ?? names[0];
}
