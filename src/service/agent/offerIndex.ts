import { type Turn, Unable } from './Turn';

interface IndexStatus {
  readonly indexing?: 'off';
  /** Paths of the project's model files, while indexing is off. */
  readonly found?: readonly string[];
}

const START = 'Index this project’s models';

/** Tells the user where indexing can be started at any time. */
const HOW_TO_INDEX = `To start indexing, choose “${START}” in the menu beside the project’s name.`;

/**
 * Asks the user to have the project's models indexed, and waits until they are. Throws `Unable` with the
 * reason if there is nothing to index or the user doesn't agree.
 */
export async function offerIndex(turn: Turn): Promise<void> {
  const about = { purpose: 'look for models', detail: 'models' };
  const { indexing, found = [] } = await turn.use<IndexStatus>('model_index_status', {}, about);
  // Indexing has been started in the meantime, perhaps from the project menu.
  if (indexing !== 'off') return;
  if (found.length === 0) {
    throw new Unable(
      'This project contains no Archicad, Revit or Rhino models, and other models can’t be indexed.',
    );
  }
  const question =
    'This project’s models aren’t indexed yet, so I can’t look anything up in them. Indexing reads each model once, which takes between a few seconds and a few minutes.';
  const answer = await turn.askWithin(question, [START, 'Not now']);
  // The user may also have typed an answer.
  if (!/^(?:index|start|yes|ok|sure)\b/i.test(answer ?? '')) {
    // The user may have agreed in another chat, which asked at the same time.
    if ((await turn.use<IndexStatus>('model_index_status', {}, about)).indexing !== 'off') return;
    throw new Unable(
      `The project’s models aren’t indexed, so nothing can be looked up in them. ${HOW_TO_INDEX}`,
    );
  }
  await turn.use('index_models', {}, { purpose: 'index the models', detail: 'models' });
}
