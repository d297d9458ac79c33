import { sha256Of } from '../../../../node/sha256';
import { ToolError } from '../../../os/toolError';
import { requireRoot, saveNewFile } from '../newFiles';
import { type FunctionTool, logLine } from '../tool';
import { pathArg, requiredStringArg } from '../toolArguments';

/** Downloads an image that the hosted service has generated, and saves it as a new file. */
export const saveGeneratedImageTool: FunctionTool = async (args, call, services) => {
  const path = await requireRoot(await pathArg(args, 'path', call, services), call, services);
  const image = requiredStringArg(args, 'image_id');
  const sha256 = requiredStringArg(args, 'sha256');
  logLine(`ƒ save_generated_image ${path}`, call, services);

  const runId = call.context.run_id;
  const [run, id] = [runId, image].map(encodeURIComponent);
  const response = await services.askForRun(runId, `runs/${run}/generated-images/${id}`);
  if (!response) throw failure('Not signed in, so the image cannot be downloaded.');
  if (!response.ok) throw failure(`Downloading the image failed with HTTP ${response.status}.`);
  const { content: bytes } = response;
  if (sha256Of(bytes) !== sha256) {
    throw failure('The downloaded image was damaged; nothing was saved.');
  }
  services.refuseWhenStopped(runId);
  await saveNewFile(path, bytes);
  return { output: { path, bytes: bytes.length } };
};

function failure(message: string): ToolError {
  return new ToolError('exec_failed', message);
}
