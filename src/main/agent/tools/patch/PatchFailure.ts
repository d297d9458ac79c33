/** Why a patch changed nothing, in words with which the agent can mend it. */
export class PatchFailure extends Error {
  override readonly name = 'PatchFailure';
}
