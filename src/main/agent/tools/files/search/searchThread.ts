import { parentPort, workerData } from 'node:worker_threads';
import { searchFiles } from './searchFiles';

/** The program of a thread that does one search. */
parentPort?.postMessage(searchFiles(workerData));
