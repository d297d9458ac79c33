import { reasonOf } from '../shared/reasonOf';
import { startService } from './service';

/**
 * `DOLVA_SERVICE_PORT` is a free one unless set; `DOLVA_SERVICE_SCENARIOS` is a folder of runs for tests, and
 * `DOLVA_SERVICE_PAUSES=off` lets the agent write at once what it writes.
 */
const { env } = process;
const { DOLVA_SERVICE_DATA, DOLVA_SERVICE_PORT, DOLVA_SERVICE_SCENARIOS, DOLVA_SERVICE_PAUSES } = env;

if (!DOLVA_SERVICE_DATA) {
  console.error('Set DOLVA_SERVICE_DATA to the folder in which the local service keeps its data.');
  process.exit(1);
}

const mishaps: string[] = [];
const { port, stop } = await startService({
  dataFolder: DOLVA_SERVICE_DATA,
  port: Number(DOLVA_SERVICE_PORT) || 0,
  key: env.DOLVA_SERVICE_KEY,
  scenariosFolder: DOLVA_SERVICE_SCENARIOS,
  pauses: DOLVA_SERVICE_PAUSES !== 'off',
  tell: (mishap) => mishaps.push(mishap),
  onDamage: () => process.exit(1),
}).catch((error: unknown) => {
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
