import type { ToolKind } from '../../../../shared/records/tools';

export interface ToolRequest {
  readonly kind: ToolKind;
  readonly payload: Readonly<Record<string, unknown>>;
}

const PATCH_VERBS: ReadonlyMap<unknown, string> = new Map([
  ['create_file', 'Creating'],
  ['delete_file', 'Deleting'],
]);

export function toolStepLabel({ kind, payload }: ToolRequest): string {
  switch (kind) {
    case 'shell_call':
      return `Running: ${commandsOf(payload)[0] ?? 'shell'}`;
    case 'apply_patch_call': {
      const { type, path } = patchOf(payload);
      return `${PATCH_VERBS.get(type) ?? 'Updating'} ${path ?? ''}`;
    }
    case 'computer_action':
      return 'Computer use';
    case 'function':
      return functionName(payload) ?? 'Tool';
    default:
      return 'Tool';
  }
}

export function toolStepDetail({ kind, payload }: ToolRequest): string | null {
  switch (kind) {
    case 'shell_call':
      return commandsOf(payload).join('\n');
    case 'apply_patch_call':
      return patchOf(payload).path ?? null;
    case 'function':
      return subjectOf(payload.arguments);
    default:
      return null;
  }
}

export function functionName(payload: ToolRequest['payload']): string | undefined {
  return typeof payload.name === 'string' ? payload.name.trim() : undefined;
}

/** Returns the detail of a tool call as text. The service sends it in several formats. */
export function callDetail(detail: unknown): string | null {
  if (isTextList(detail)) return detail.join(', ');
  const paths = typeof detail === 'object' ? (detail as { paths?: unknown } | null)?.paths : undefined;
  return isTextList(paths) ? paths.join(', ') : asText(detail);
}

/** Replaces the name of a skill with one that users understand. */
export function plainSkillNames(text: string): string {
  return text.replace(/tapir-capabilities/gi, 'Archicad plugin capabilities');
}

/** Returns what a function works on, which says more than all its arguments. */
function subjectOf(given: unknown): string | null {
  let args = given;
  try {
    if (typeof given === 'string') args = JSON.parse(given);
  } catch {
    return asText(given);
  }
  const { pattern, path, root, model, sql, ids } = (args ?? {}) as Readonly<Record<string, unknown>>;
  // Queries of one model differ only in what they search for.
  const isQuery = sql !== undefined || ids !== undefined;
  return (
    [pattern, path, root, isQuery ? null : model].find((value) => typeof value === 'string') ?? asText(given)
  );
}

function asText(value: unknown): string | null {
  if (value === undefined || value === null) return null;
  return typeof value === 'string' ? value : JSON.stringify(value);
}

function commandsOf(payload: ToolRequest['payload']): readonly string[] {
  return isTextList(payload.commands) ? payload.commands : [];
}

function patchOf(payload: ToolRequest['payload']): { readonly type?: string; readonly path?: string } {
  return (payload.operation ?? {}) as { readonly type?: string; readonly path?: string };
}

function isTextList(value: unknown): value is readonly string[] {
  return Array.isArray(value) && value.every((entry) => typeof entry === 'string');
}
