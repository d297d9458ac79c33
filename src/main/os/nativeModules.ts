import type { NativeStatus } from '../../shared/records/app';

export type LoadedModule<Module> =
  { readonly ok: true; readonly module: Module } | { readonly ok: false; readonly error: string };

/**
 * Returns a function that loads a module at the first call. Failures are also remembered, because a missing
 * module doesn't appear while the app runs.
 */
export function loadedOnce<Module>(load: () => Promise<Module>): () => Promise<LoadedModule<Module>> {
  let outcome: Promise<LoadedModule<Module>> | undefined;
  return () => {
    outcome ??= load().then(
      (module) => ({ ok: true, module }),
      (error: unknown) => ({ ok: false, error: error instanceof Error ? error.message : String(error) }),
    );
    return outcome;
  };
}

export const loadPtyModule = loadedOnce(() => import('@lydell/node-pty'));

/**
 * Always fails: apps are controlled through the accessibility helper, so no build contains an input module.
 */
export const loadInputModule = loadedOnce<never>(async () => {
  throw new Error('This build has no mouse and keyboard module.');
});

export async function nativeModuleStatus(): Promise<NativeStatus> {
  const [input, pty] = await Promise.all([loadInputModule(), loadPtyModule()]);
  return { input_driver: stateOf(input), pty: stateOf(pty) };
}

function stateOf(loaded: LoadedModule<unknown>): NativeStatus['pty'] {
  return loaded.ok ? { available: true, error: null } : { available: false, error: loaded.error };
}
