import { fieldsOf } from '../../../../shared/read';
import type { FunctionTool, ToolServices } from '../tool';
import type { ToolCall } from '../toolCall';

export interface Review {
  readonly review: object;
  readonly images: readonly string[];
}

/** Returns images of the model that a job has created, with the views that the job requests. */
export async function reviewJob(
  { ifc, shots, ...rest }: Readonly<Record<string, unknown>>,
  lookAtModel: FunctionTool,
  call: ToolCall,
  services: ToolServices,
): Promise<Review> {
  const review = typeof ifc === 'string' ? { ...rest, model: ifc } : rest;
  if (typeof ifc !== 'string' || !Array.isArray(shots) || shots.length === 0) return { review, images: [] };
  try {
    const args = { model: ifc, shots, refresh: rest.reused !== true };
    const { output, images = [] } = await lookAtModel(args, call, services);
    const seen = fieldsOf(output);
    if (seen.error) return { review: { ...review, error: seen.error }, images: [] };
    return { review: { ...review, shots: seen.shots, note: seen.note }, images };
  } catch (error) {
    return { review: { ...review, error: (error as Error).message }, images: [] };
  }
}
