import { basename, dirname, join } from 'node:path';
import { isRecord } from '../../../../shared/isRecord';
import { writtenText } from '../../../../shared/read';
import { kindAt } from '../../../../shell/kindAt';
import { pathPolicyFor } from '../../paths/pathPolicy';
import { requireRoot } from '../newFiles';
import { type FunctionTool, type FunctionToolResult, logLine, type ToolServices } from '../tool';
import { intArg, optionalStringArg, requiredStringArg } from '../toolArguments';
import type { ToolCall, ToolPayload } from '../toolCall';
import { ensureArchicadWorker, notSubmitted, startedWorker, workerErrorOf } from './archicadWorker';
import { collectArtifacts } from './artifacts';
import { jobOutput, unknownJobOutput } from './jobOutput';
import { jobStateOf } from './jobState';
import { nativeTestError, type PathResolver, type RequestFile, requestFileOf } from './request';
import { cutText, type ResultLine } from './resultLine';
import { reviewJob } from './review';
import { clientTimeoutMs, runClient } from './runClient';

const PRIORITIES = ['probe', 'pilot', 'batch'];
const WAIT_SECONDS = { fallback: 300, min: 5, max: 1800 };

/** Runs a job in a CAD program with the downloaded scripts, and returns its result. */
export async function nativeTestTool(
  args: ToolPayload,
  call: ToolCall,
  services: ToolServices,
  lookAtModel: FunctionTool,
): Promise<FunctionToolResult> {
  const startedAt = Date.now();
  const { roots, subagent_id: subagent } = call.context;
  const prefix = subagent ? `[${subagent}] ` : '';
  const log = (text: string) => logLine(prefix + text, call, services);
  const policy = { ...pathPolicyFor(call.context), allowSkills: true };
  const resolve: PathResolver = async (path) =>
    requireRoot(await services.paths.resolveToolPath(path, roots, policy), call, services);

  const client = join(services.paths.skillsRoot, 'rhino', 'scripts', 'cad_client.py');
  if ((await kindAt(client)) !== 'file') {
    throw nativeTestError(`${client} is missing; call get_scripts for this script, then try again`);
  }
  const statePath = await resolve(requiredStringArg(args, 'state_path'));
  const projectPath = optionalStringArg(args, 'project_path');
  const waitSeconds = intArg(args, 'wait_seconds', WAIT_SECONDS);
  const priority = priorityIn(args);

  const worker = isForArchicad(statePath, projectPath)
    ? await ensureArchicadWorker(statePath, projectPath, services)
    : null;
  if (worker && worker.ok !== true) {
    log(`Archicad worker not started: ${cutText(workerErrorOf(worker), 200)}`);
    const duration_ms = Date.now() - startedAt;
    return { output: { ...notSubmitted(worker), state_path: statePath, duration_ms } };
  }
  const started = startedWorker(worker);
  if (started) log('Archicad worker started');
  if (!worker && (await kindAt(statePath)) === null) {
    throw nativeTestError(
      `state file does not exist: ${statePath}. Pass the worker's state file named in the brief (normally <intermediate>/rhino-state.json); do not start a second worker.`,
    );
  }

  const request = await requestFileOf(args, dirname(statePath), resolve);
  // Starting the worker may have taken minutes.
  services.refuseWhenStopped(call.context.run_id);
  const end = await runClient({ client, statePath, request, priority, waitSeconds, prefix }, call, services);
  const common = () => ({
    receipt_dir: request.receiptDir,
    request_path: request.path,
    state_path: statePath,
    priority,
    wait_seconds: waitSeconds,
    duration_ms: Date.now() - startedAt,
  });
  const { line } = end;
  if (!line) {
    const error = `cad_client did not finish within ${clientTimeoutMs(waitSeconds) / 1000} s`;
    log(`⏱ ${error}`);
    return { output: unknownJobOutput(error, request.key, common(), end) };
  }

  const job = jobStateOf(line, waitSeconds);
  const { artifacts, images } = await collectArtifacts(line.artifacts, resolve, services);
  const reviewed =
    job.state === 'succeeded' && isRecord(line.review)
      ? await reviewJob(line.review, lookAtModel, call, services)
      : null;
  const outcome = job.error === undefined ? 'passed' : job.state;
  log(`↳ ${outcome}${job.passed === false ? ' (check failed)' : ''} · exit ${end.exitCode}`);
  const output = jobOutput({
    line,
    end,
    job,
    key: request.key,
    worker: started,
    artifacts,
    common: common(),
    review: reviewed?.review ?? null,
    receiptPath: await receiptOf(line, request, resolve),
  });
  const pictures = [...images, ...(reviewed?.images ?? [])];
  return pictures.length > 0 ? { output, images: pictures } : { output };
}

function priorityIn({ priority }: ToolPayload): string {
  if (priority === undefined || priority === null || priority === '') return 'pilot';
  const wanted = String(priority).trim().toLowerCase();
  if (PRIORITIES.includes(wanted)) return wanted;
  throw nativeTestError(
    `"priority" must be one of ${PRIORITIES.join(', ')} (got ${JSON.stringify(priority)})`,
  );
}

function isForArchicad(statePath: string, projectPath = ''): boolean {
  return basename(statePath).toLowerCase() === 'archicad-state.json' || /\.pl[na]$/i.test(projectPath);
}

/** Returns the path of the file in which the client has written the full result. */
async function receiptOf(
  { receipt, job }: ResultLine,
  { receiptDir }: RequestFile,
  resolve: PathResolver,
): Promise<string | undefined> {
  const usual = job ? join(receiptDir, `native-receipt-${job}.json`) : undefined;
  for (const place of [writtenText(receipt), usual]) {
    if (place === undefined) continue;
    try {
      const path = await resolve(place);
      if ((await kindAt(path)) === 'file') return path;
    } catch {
      // The chat may not access this path.
    }
  }
  return undefined;
}
