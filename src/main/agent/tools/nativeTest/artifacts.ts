import { stat } from 'node:fs/promises';
import { writtenText } from '../../../../shared/read';
import { extensionOf } from '../../../files/paths';
import { ToolError } from '../../../os/toolError';
import { renderViewImage } from '../images/renderViewImage';
import { MAX_IMAGE_SIZE } from '../images/viewImageTool';
import type { ToolServices } from '../tool';
import type { PathResolver } from './request';

const MAX_ARTIFACTS = 20;
const MAX_IMAGES = 4;
const LONGEST_SIDE = 1024;
const IMAGE_KINDS = new Set(['png', 'jpeg']);

export interface Artifacts {
  /** Descriptions of the files. */
  readonly artifacts: readonly object[];
  readonly images: readonly string[];
}

/** Describes the files that a job has created, and returns the first few images among them. */
export async function collectArtifacts(
  list: unknown,
  resolve: PathResolver,
  services: ToolServices,
): Promise<Artifacts> {
  const images: string[] = [];

  const describe = async (given: string): Promise<object> => {
    const path = await resolve(given);
    const ext = extensionOf(path);
    const kind = ext === 'jpg' ? 'jpeg' : ext || 'file';
    const found = await stat(path).catch(() => null);
    if (!found?.isFile()) return { path, kind, skipped: 'file not found' };
    const artifact = { path, kind, bytes: found.size };
    if (!IMAGE_KINDS.has(kind) || images.length === MAX_IMAGES) return artifact;
    if (found.size > MAX_IMAGE_SIZE) {
      return { ...artifact, skipped: 'image larger than 15 MB; open it with view_image' };
    }
    try {
      const { dataUrl, shown, original } = await renderViewImage(path, LONGEST_SIDE, services, 'native_test');
      const image = images.push(dataUrl) - 1;
      return { ...artifact, shown, original, image };
    } catch (error) {
      return { ...artifact, skipped: `could not decode (${(error as Error).message})` };
    }
  };

  const artifacts: object[] = [];
  const paths = (Array.isArray(list) ? list : []).filter((item) => writtenText(item) !== undefined);
  for (const path of paths.slice(0, MAX_ARTIFACTS)) {
    try {
      artifacts.push(await describe(path));
    } catch (error) {
      const isOutside = error instanceof ToolError && error.code === 'path_not_allowed';
      artifacts.push({ path, skipped: isOutside ? 'outside the allowed roots' : (error as Error).message });
    }
  }
  return { artifacts, images };
}
