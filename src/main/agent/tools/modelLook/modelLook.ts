import { Owner } from '../../../../shared/lifecycle';
import type { LookRequest, LookResult } from '../../../../shared/records/look';
import type { ShellWindow } from '../../../../shell/shell';
import type { HandlersOf } from '../../../handlers/handler';

const PATIENCE_MS = 15 * 60_000;

/** Asks a page to draw images of models for the agent. */
export interface ModelLook {
  readonly handlers: HandlersOf<'modelLook'>;
  /** Never rejects. If the window can no longer respond, the result reports a failure. */
  requestModelLook(window: ShellWindow, request: LookRequest): Promise<LookResult>;
}

export function createModelLook(): ModelLook {
  const pending = new Map<string, (result: LookResult) => void>();
  return {
    requestModelLook: ({ page, onClosed }, request) =>
      new Promise((resolve) => {
        const { id } = request;
        const wait = new Owner(`look ${id}`);
        const end = (result: LookResult) => {
          wait.end();
          resolve(result);
        };
        const fail = (error: string) => () => end({ id, ok: false, error });
        pending.set(id, end);
        wait.own(() => pending.delete(id));
        const closed = fail('The Dolva window closed before the pictures were drawn.');
        wait.own(onClosed.once(closed));
        wait.own(page.onCrashed.once(closed));
        // Reloading the page also ends its drawing.
        wait.own(
          page.onLoaded.once(fail('The Dolva window was loaded anew before the pictures were drawn.')),
        );
        const patience = setTimeout(fail('No pictures after 15 minutes.'), PATIENCE_MS);
        patience.unref();
        wait.own(() => clearTimeout(patience));
        page.push('MODEL_LOOK_REQUEST', request);
      }),
    handlers: {
      MODEL_LOOK_RESPOND: (_caller, result) => pending.get(result?.id)?.(result),
    },
  };
}
