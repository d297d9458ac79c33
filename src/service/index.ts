import { text } from 'node:stream/consumers';
import { createConnect } from '../node/network/connect';
import { connectBy } from '../node/network/connectBy';
import { reasonOf } from '../node/reasonOf';
import { keyWarning, modelSettings } from './agent/thinking/modelSettings';
import { startService } from './service';

/**
 * Starts the local service. Environment variables:
 *
 * - `DOLVA_SERVICE_DATA`: folder for all data.
 * - `DOLVA_SERVICE_PORT`: port to use. Defaults to a free one.
 * - `DOLVA_SERVICE_KEY`: key that every address must begin with.
 * - `DOLVA_SERVICE_CODES=answer`: returns sign-in codes to the program that requests them.
 *
 * The README describes the variables for the language model.
 */
const { env } = process;
const { DOLVA_SERVICE_DATA, DOLVA_SERVICE_PORT } = env;

if (!DOLVA_SERVICE_DATA) {
  console.error('Set DOLVA_SERVICE_DATA to the folder in which the local service keeps its data.');
  process.exit(1);
}

const mishaps: string[] = [];

async function findModel() {
  // The key can be passed through standard input, because other programs could read it from the environment.
  if (env.DOLVA_MODEL_KEY === '-') env.DOLVA_MODEL_KEY = (await text(process.stdin)).trim();
  const model = modelSettings(env);
  // Otherwise, the key would be passed on to all child processes.
  delete env.DOLVA_MODEL_KEY;
  if (!model) return null;
  const warning = keyWarning(model);
  if (warning) mishaps.push(warning);
  // A model on a slow machine may send nothing for many minutes. `ModelServer` sets the time limit instead.
  await connectBy(createConnect(process.platform, env), { headersTimeout: 0, bodyTimeout: 0 });
  return model;
}

const startWith = async (dataFolder: string) =>
  startService({
    dataFolder,
    model: await findModel(),
    port: Number(DOLVA_SERVICE_PORT) || 0,
    key: env.DOLVA_SERVICE_KEY,
    answersCodes: env.DOLVA_SERVICE_CODES === 'answer',
    warn: (mishap) => mishaps.push(mishap),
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

if (process.send) {
  // Ctrl+C and closing the terminal signal the whole process group, but the app still needs the service while
  // it quits. The service ends with the app, whose end closes the channel.
  for (const signal of ['SIGINT', 'SIGHUP', 'SIGTERM']) process.on(signal, () => {});
  process.on('disconnect', quit);
  process.send({ port, mishaps }, (error: Error | null) => {
    // The app ended while the service was starting, before the service listened for this.
    if (error) quit();
  });
} else {
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, quit);
  console.log(`The local service listens on http://localhost:${port}.`);
}
