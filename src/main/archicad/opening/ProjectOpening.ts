import { basename } from 'node:path';
import { OLDEST_ARCHICAD } from '../../../shared/cad/archicad/plugin';
import { sameDocument } from '../../cad/documents';
import { pause } from '../../cad/pause';
import type { PrepareProgressListener } from '../../cad/prepareRequest';
import { checkCancelled, OpeningFailed, type OpeningRequest } from '../../cad/SharedOpenings';
import type { ArchicadFacts } from '../facts';
import type { ArchicadInstance, ArchicadInstances } from '../instances';
import {
  busyTexts,
  EARLIER_LAUNCH_HINT,
  openingFailure,
  openingTexts,
  RESTART_HINT,
  SLOW_SCAN_HINT,
  TAPIR_MISSING,
  UNKNOWN_START_HINT,
  type WaitTexts,
} from '../waitTexts';
import { ArchicadLaunch, OPENING_LIMIT_MS } from './ArchicadLaunch';
import { type ArchicadVersionCheck, archicadProcessScan, launchArchicad } from './installs';
import type { ArchicadOpened } from './opener';

const SLOW_SCAN_MS = 4000;
const OPENING_POLL_MS = 2000;
const BUSY_POLL_MS = 3000;
const BUSY_LIMIT_MS = 180_000;
const WITHOUT_ADDON_MS = 30_000;
/** Time in ms in which an Archicad that Dolva hasn't found on the computer must appear after its launch. */
const UNKNOWN_START_MS = 10_000;
/**
 * Number of successive checks without the started processes after which Archicad counts as ended. In a single
 * check, it may just be replacing its process.
 */
const CHECKS_UNTIL_ENDED = 2;

type Instances = readonly ArchicadInstance[];
type Opened = Extract<ArchicadOpened, { readonly ok: true }>;

/** A busy Archicad may have the add-on, but can't report it. */
const lackAddon = (instances: Instances): boolean =>
  instances.length > 0 && instances.every(({ tapir, busy }) => !tapir && !busy);

const holderAmong = (instances: Instances, path: string) =>
  instances.find(({ tapir, projectPath }) => tapir && sameDocument(projectPath, path)) ?? null;

const held = (instance: ArchicadInstance): Opened => ({ ok: true, instance, opened: 'held' });

const reportWait = ({ title, hint }: WaitTexts, since: number, progress: PrepareProgressListener) =>
  progress(`${title}… ${Math.round((Date.now() - since) / 1000)} s`, hint);

/**
 * Opens one project. The object is kept between requests, so that no second Archicad is started while one
 * from an earlier request is still opening the project.
 */
export class ProjectOpening {
  #launch: ArchicadLaunch | null = null;

  constructor(
    private readonly facts: ArchicadFacts,
    private readonly instances: ArchicadInstances,
  ) {}

  async open(request: OpeningRequest): Promise<Opened> {
    const { path, progress } = request;
    const instances = await this.#firstScan(progress);
    const holder = holderAmong(instances, path);
    if (holder) {
      this.#launch = null;
      return held(holder);
    }
    checkCancelled(request);
    request.failAgain();

    const { running, pids } = await archicadProcessScan(this.facts);
    if (this.#launch?.isOnItsWay(instances, pids, Date.now())) {
      progress(`Waiting for Archicad to open ${basename(path)}…`, EARLIER_LAUNCH_HINT);
      return this.#waitUntilOpen(request, this.#launch);
    }
    this.#launch = null;
    const free = await this.#waitWhileBusy(request, instances, running);
    const found = holderAmong(free, path);
    if (found) return held(found);
    checkCancelled(request);
    if (lackAddon(free)) throw new OpeningFailed('app_missing', TAPIR_MISSING);
    return this.#waitUntilOpen(request, await this.#start(request, free, false));
  }

  async #firstScan(progress: PrepareProgressListener): Promise<Instances> {
    const title = 'Looking for Archicad…';
    progress(title);
    const slow = setTimeout(() => progress(title, SLOW_SCAN_HINT), SLOW_SCAN_MS);
    return this.instances.archicadInstances().finally(() => clearTimeout(slow));
  }

  /** Waits until every Archicad reports what it has open, or until one of them reports this project. */
  async #waitWhileBusy(request: OpeningRequest, first: Instances, isRunning: boolean): Promise<Instances> {
    const { path, progress } = request;
    const began = Date.now();
    let instances = first;
    let runs = isRunning || first.length > 0;
    while (runs && (instances.length === 0 || instances.some(({ busy }) => busy))) {
      const texts = busyTexts(instances, path);
      if (Date.now() - began >= BUSY_LIMIT_MS) throw new OpeningFailed('failed', texts.gaveUp);
      reportWait(texts, began, progress);
      await this.#pause(BUSY_POLL_MS, request);
      instances = await this.instances.archicadInstances();
      if (holderAmong(instances, path)) return instances;
      runs = instances.length > 0 || (await archicadProcessScan(this.facts)).running;
    }
    return instances;
  }

  async #start(request: OpeningRequest, instances: Instances, isRelaunch: boolean): Promise<ArchicadLaunch> {
    const { path, progress } = request;
    const name = basename(path);
    const check = await this.instances.archicadVersionCheck(path, null);
    if (check.problem) throw new OpeningFailed('failed', check.problem);
    const { running, pids } = await archicadProcessScan(this.facts);
    checkCancelled(request);
    if (isRelaunch) {
      progress(`Archicad closed before it had opened ${name}: opening it again…`, RESTART_HINT);
    } else {
      progress(openingLine(name, check));
    }
    // The system must not open the project in an Archicad that has another one open, so a separate instance
    // is started.
    const separateInstance = instances.length > 0 ? instances.some(({ empty }) => !empty) : running;
    const launch = new ArchicadLaunch(
      Date.now(),
      pids ?? [],
      instances,
      separateInstance,
      isRelaunch,
      check.archicad !== null,
    );
    const problem = await launchArchicad(this.facts, path, check, { separateInstance });
    if (problem) throw new OpeningFailed('failed', `Could not start Archicad for ${name}: ${problem}`);
    request.forgetFailure();
    this.#launch = launch;
    launch.notice((await archicadProcessScan(this.facts)).pids ?? []);
    return launch;
  }

  async #waitUntilOpen(request: OpeningRequest, first: ArchicadLaunch): Promise<Opened> {
    const { path, progress } = request;
    const name = basename(path);
    let launch = first;
    let began = Date.now();
    let checksWithoutProcess = 0;
    let withoutAddonSince: number | null = null;
    let launched: ArchicadInstance | null = null;
    while (Date.now() - began < OPENING_LIMIT_MS) {
      await this.#pause(OPENING_POLL_MS, request);
      const [instances, { pids }] = await Promise.all([
        this.instances.archicadInstances(),
        archicadProcessScan(this.facts),
      ]);
      launch.forgetEnded(instances, pids);
      const instance = holderAmong(instances, path);
      if (instance) {
        this.#launch = null;
        return { ok: true, instance, opened: launch.openedIn(instance.port) };
      }
      checkCancelled(request);
      checksWithoutProcess = pids && launch.isGone(pids) ? checksWithoutProcess + 1 : 0;
      if (checksWithoutProcess === CHECKS_UNTIL_ENDED) {
        this.#launch = null;
        if (launch.isRelaunch) throw new OpeningFailed('document_not_open', closedTwice(name));
        launch = await this.#start(request, instances, true);
        began = Date.now();
        checksWithoutProcess = 0;
        withoutAddonSince = null;
        continue;
      }
      const isMissing = launch.isWithoutArchicad(instances, pids);
      if (isMissing && Date.now() - began >= UNKNOWN_START_MS) {
        this.#launch = null;
        throw new OpeningFailed('app_missing', noArchicad(name));
      }
      withoutAddonSince = lackAddon(instances) ? (withoutAddonSince ?? Date.now()) : null;
      if (withoutAddonSince !== null && Date.now() - withoutAddonSince >= WITHOUT_ADDON_MS) {
        throw new OpeningFailed('app_missing', TAPIR_MISSING);
      }
      launched = launch.instanceAmong(instances);
      const { at, isRelaunch } = launch;
      const texts = openingTexts(launched, name, { sinceLaunchMs: Date.now() - at, isRelaunch });
      reportWait(isMissing ? { ...texts, hint: UNKNOWN_START_HINT } : texts, began, progress);
    }
    throw new OpeningFailed('document_not_open', openingFailure(launched, name));
  }

  async #pause(ms: number, request: OpeningRequest): Promise<void> {
    await pause(ms, request.signal);
    checkCancelled(request);
  }
}

function openingLine(name: string, { archicad, fileVersion }: ArchicadVersionCheck): string {
  if (!archicad) return `Opening ${name} in Archicad…`;
  const target = `${name} in Archicad ${archicad.version}…`;
  return fileVersion === null || fileVersion === archicad.version
    ? `Opening ${target}`
    : `Archicad ${fileVersion} is not installed: opening ${target}`;
}

const closedTwice = (name: string): string =>
  `Archicad closed twice before it had opened ${name}: it may be crashing on this project. Open ${name} in Archicad yourself to see what it reports, then retry.`;

const noArchicad = (name: string): string =>
  `Dolva found no Archicad on this computer. Install Archicad ${OLDEST_ARCHICAD} or newer, or open ${name} in it yourself, then retry.`;
