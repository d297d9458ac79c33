import { text } from 'node:stream/consumers';
import { createConnect } from '../network/connect';
import { connectBy } from '../network/connectBy';
import { reasonOf } from '../shared/reasonOf';
import { keyWarning, modelSettings } from './agent/thinking/modelSettings';
import { startService } from './service';

/**
 * `DOLVA_SERVICE_PORT` is a free one unless set; `DOLVA_SERVICE_SCENARIOS` is a folder of runs for tests, and
 * `DOLVA_SERVICE_PAUSES=off` lets the agent write at once what it writes, and `DOLVA_SERVICE_CODES=answer`
 * gives sign-in codes to who asks for them. The language model is named as the README says.
 */
const { env } = process;
const { DOLVA_SERVICE_DATA, DOLVA_SERVICE_PORT, DOLVA_SERVICE_SCENARIOS, DOLVA_SERVICE_PAUSES } = env;

if (!DOLVA_SERVICE_DATA) {
  console.error('Set DOLVA_SERVICE_DATA to the folder in which the local service keeps its data.');
  process.exit(1);
}

const mishaps: string[] = [];

async function findModel() {
  // In its environment other programs could read the key.
  if (env.DOLVA_MODEL_KEY === '-') env.DOLVA_MODEL_KEY = (await text(process.stdin)).trim();
  const model = modelSettings(env);
  // It is handed on to whatever this process starts.
  delete env.DOLVA_MODEL_KEY;
  if (!model) return null;
  const warning = keyWarning(model);
  if (warning) mishaps.push(warning);
  // A model on a slow machine is silent for many minutes; how long is too long is decided where it is asked.
  await connectBy(createConnect(process.platform, env), { headersTimeout: 0, bodyTimeout: 0 });
  return model;
}

const startWith = async (dataFolder: string) =>
  startService({
    dataFolder,
    model: await findModel(),
    port: Number(DOLVA_SERVICE_PORT) || 0,
    key: env.DOLVA_SERVICE_KEY,
    scenariosFolder: DOLVA_SERVICE_SCENARIOS,
    pauses: DOLVA_SERVICE_PAUSES !== 'off',
    answersCodes: env.DOLVA_SERVICE_CODES === 'answer',
    tell: (mishap) => mishaps.push(mishap),
    onDamage: () => process.exit(1),
  });

const { port, stop } = await startWith(DOLVA_SERVICE_DATA).catch((error: unknown) => {
  const failure = reasonOf(error);
  console.error(`The local service could not start: ${failure}`);
  if (process.send) process.send({ failure }, () => process.exit(1));
  else process.exit(1);
  return new Promise<never>(() => {});
});

const quit = () => {
  stop();
  process.exit(0);
};

process.on('SIGTERM', quit);
if (process.send) {
  // Ctrl+C reaches the whole group; the app still needs the service while it says goodbye.
  process.on('SIGINT', () => {});
  process.on('disconnect', quit);
  // The app may be gone already, which is no failure of this process.
  process.send({ port, mishaps }, () => {});
} else {
  process.on('SIGINT', quit);
  console.log(`The local service listens on http://localhost:${port}.`);
}
