import { WebSocketServer } from 'ws';
import { Owner, type Stop } from '../shared/lifecycle';
import { LOCAL_MODEL } from '../shared/plainRequests';
import type { CommandCatalog, ModelCatalog } from '../shared/protocol/rest';
import { agentWorker } from './agent/agent';
import { modelCatalog } from './agent/model';
import { commandCatalog } from './agent/plainCommands';
import type { ModelSettings } from './agent/thinking/modelSettings';
import { ActiveRuns, type Worker } from './chat/ActiveRuns';
import { Clients } from './chat/Clients';
import { connect } from './chat/connection';
import { onServiceError } from './failure';
import { isFromHere, takeKey } from './http/origin';
import { requestListener } from './http/requests';
import { listenOnLoopback } from './listen';
import { allRoutes } from './routes/all';
import { SignInCodes } from './signIn/SignInCodes';
import { Accounts, type User } from './storage/Accounts';
import { type Chat, Chats } from './storage/Chats';
import { Conversations } from './storage/Conversations';
import { isDamage, markDamaged, openDatabase } from './storage/database';
import { Feedback } from './storage/Feedback';
import { Machines } from './storage/Machines';
import { Members } from './storage/Members';
import { Projects } from './storage/Projects';
import { Runs } from './storage/Runs';
import { Scripts } from './storage/Scripts';
import { StarterFiles } from './storage/StarterFiles';

export interface ServiceOptions {
  /** Folder for all data of the service. */
  readonly dataFolder: string;
  /** Port to listen on. If it is 0 or missing, a free one is used. */
  readonly port?: number;
  /** Key that every address must begin with. The app generates one to keep other programs out. */
  readonly key?: string;
  /** Returns the worker that replaces the agent in tests. */
  readonly replaceAgent?: (agent: Worker) => Worker;
  /** Whether a request for a sign-in code returns the code. Otherwise, it is only printed on the terminal. */
  readonly answersCodes?: boolean;
  /** Settings of the agent's language model. */
  readonly model?: ModelSettings | null;
  /** Time in ms for which a machine may be disconnected from a run that needs it. */
  readonly absenceLimitMs?: number;
  /** Lifetime of an access token in ms. */
  readonly accessMs?: number;
  /** Called with a message for the user if data is damaged. */
  readonly warn?: (mishap: string) => void;
  /** Called when a request has found damaged data. The service must then be restarted. */
  readonly onDamage?: () => void;
}

/** The parts of the service that requests can use. */
export interface Service {
  readonly codes: SignInCodes;
  readonly answersCodes: boolean;
  readonly accounts: Accounts;
  readonly machines: Machines;
  readonly projects: Projects;
  readonly members: Members;
  readonly chats: Chats;
  readonly runs: Runs;
  readonly feedback: Feedback;
  readonly starterFiles: StarterFiles;
  readonly scripts: Scripts;
  readonly clients: Clients;
  readonly activeRuns: ActiveRuns;
  readonly models: ModelCatalog;
  readonly commands: CommandCatalog;
  /** Returns a chat. Throws if the user has no access to its project. */
  chatFor(user: User, chatId: string): Chat;
}

export interface RunningService {
  readonly port: number;
  readonly stop: Stop;
}

export async function startService(options: ServiceOptions): Promise<RunningService> {
  try {
    return await start(options);
  } catch (error) {
    // Most damage is found only when the stored data is read. The second start replaces the database.
    if (!isDamage(error)) throw error;
    markDamaged(options.dataFolder);
    return start(options);
  }
}

async function start(options: ServiceOptions): Promise<RunningService> {
  const owner = new Owner('local service');
  const { key = '' } = options;
  try {
    const service = createService(options, owner);
    const { port, servers } = await listenOnLoopback(
      options.port ?? 0,
      requestListener(service, allRoutes, key),
      owner,
    );
    const sockets = new WebSocketServer({ noServer: true });
    owner.own(() => {
      for (const socket of sockets.clients) socket.terminate();
    });
    for (const server of servers) {
      server.on('upgrade', (request, connection, head) => {
        if (!isFromHere(request) || !takeKey(request, key)) {
          connection.destroy();
          return;
        }
        sockets.handleUpgrade(request, connection, head, (socket) => connect(service, socket, request));
      });
    }
    return { port, stop: owner.end };
  } catch (error) {
    owner.end();
    throw error;
  }
}

function createService(options: ServiceOptions, owner: Owner): Service {
  const database = openDatabase(options.dataFolder, owner, options.warn ?? (() => {}));
  owner.own(
    onServiceError.on((error) => {
      if (!isDamage(error)) return;
      markDamaged(options.dataFolder);
      options.onDamage?.();
    }),
  );
  const projects = new Projects(database);
  const chats = new Chats(database);
  const runs = new Runs(database);
  const clients = new Clients();
  const { model = null, absenceLimitMs = 2 * 60_000 } = options;
  const around = { chats, runs, clients, model: model?.model ?? LOCAL_MODEL, absenceLimitMs };
  const memory = { chats, projects, conversations: new Conversations(database) };
  const agent = agentWorker({ model, memory });
  return {
    codes: new SignInCodes(),
    // Without a key, every program on the machine could request codes.
    answersCodes: Boolean(options.answersCodes && options.key),
    accounts: new Accounts(database, options.accessMs),
    machines: new Machines(database),
    projects,
    members: new Members(database),
    chats,
    runs,
    feedback: new Feedback(database),
    starterFiles: new StarterFiles(options.dataFolder),
    scripts: new Scripts(options.dataFolder),
    clients,
    activeRuns: new ActiveRuns(around, options.replaceAgent?.(agent) ?? agent, owner),
    models: modelCatalog(model?.model ?? null),
    commands: commandCatalog(model !== null),
    chatFor: (user, chatId) => {
      const chat = chats.get(chatId);
      projects.get(user, chat.project_id);
      return chat;
    },
  };
}
