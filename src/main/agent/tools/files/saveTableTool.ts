import { stat } from 'node:fs/promises';
import type { SavedTable } from '../../../../shared/records/fileTools';
import { type Cell, xlsxOf } from '../../../files/blank/office';
import { versionOf } from '../../../files/fileVersion';
import { extensionOf } from '../../../files/paths';
import { replaceFile } from '../../../files/replaceFile';
import { ToolError } from '../../../os/toolError';
import { requireRoot, saveNewFile } from '../newFiles';
import { keepFormerFile } from '../patch/formerFiles';
import { type FunctionTool, logLine } from '../tool';
import { pathArg } from '../toolArguments';

const MAX_CELLS = 1_000_000;
/** Maximum length of a text in a cell. Excel reports workbooks with longer ones as damaged. */
const MAX_TEXT_LENGTH = 32_767;

/**
 * Writes rows to an Excel workbook. Patches can't do this, because they only support text files. An existing file is
 * only replaced if it still has the version `replaces`, which the agent gets when it saves a table.
 */
export const saveTableTool: FunctionTool = async (args, call, services) => {
  const path = await requireRoot(await pathArg(args, 'path', call, services), call, services);
  if (extensionOf(path) !== 'xlsx') throw failure(`the path must end in .xlsx: ${path}`);
  if (!Array.isArray(args.rows) || !args.rows.every(Array.isArray)) {
    throw failure('"rows" must be a list of lists of cells');
  }
  const rows = args.rows.map((row: readonly unknown[]) => row.map(cellOf));
  const long = rows.findIndex((row) => row.some((cell) => String(cell).length > MAX_TEXT_LENGTH));
  if (long >= 0) {
    throw failure(
      `a cell in row ${long + 1} has more than ${MAX_TEXT_LENGTH} characters, which Excel can’t read`,
    );
  }
  if (rows.reduce((cells, row) => cells + row.length, 0) > MAX_CELLS) throw failure('the table is too large');
  // Finding the path may have taken seconds on a slow server.
  services.refuseWhenStopped(call.context.run_id);
  logLine(`ƒ save_table ${path} (${rows.length} rows)`, call, services);
  const versionNow = async () => versionOf(await stat(path).catch(() => null));
  const isOwn = typeof args.replaces === 'string' && args.replaces === (await versionNow());
  const former = isOwn ? await keepFormerFile(services.home, path) : undefined;
  if (isOwn) {
    await replaceFile(path, xlsxOf(rows), async () => {
      if (args.replaces !== (await versionNow())) throw failure(`${path} was changed in the meantime`);
    });
  } else {
    await saveNewFile(path, xlsxOf(rows));
  }
  const output: SavedTable = {
    path,
    rows: rows.length,
    version: await versionNow(),
    ...(former !== undefined && { former }),
  };
  return { output };
};

function cellOf(value: unknown): Cell {
  if (value === null || value === undefined) return null;
  if (typeof value === 'number' && Number.isFinite(value)) return value;
  return typeof value === 'string' ? value : JSON.stringify(value);
}

function failure(message: string): ToolError {
  return new ToolError('exec_failed', `save_table: ${message}`);
}
