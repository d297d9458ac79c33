import { spawnSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { WebSocket } from 'ws';
import type { ClientFrame, RunFrame, RunStartFrame, ServiceFrame } from '../../shared/protocol/frames';
import type { ShellCallPayload, ToolExecRequest, ToolExecResult } from '../../shared/records/tools';

type Frame<Type> = Extract<ServiceFrame, { readonly type: Type }>;

export type ToolRunner = (
  kind: ToolExecRequest['kind'],
  payload: ToolExecRequest['payload'],
) => Promise<ToolExecResult>;

/** A simulated page with an open chat, and the machine that runs it. */
export class ChatPage {
  /** All received frames in order. */
  readonly frames: ServiceFrame[] = [];
  #read = 0;

  private constructor(readonly socket: WebSocket) {
    socket.on('message', (data) => this.frames.push(JSON.parse(data.toString())));
  }

  static async open(address: URL): Promise<ChatPage> {
    const page = new ChatPage(new WebSocket(address));
    await once(page.socket, 'open');
    return page;
  }

  get runFrames(): readonly RunFrame[] {
    return this.frames.filter((frame) => 'run_id' in frame);
  }

  send(frame: ClientFrame): void {
    this.socket.send(JSON.stringify(frame));
  }

  ask(message: string, folder = '/nowhere', more: Partial<RunStartFrame> = {}): void {
    this.send({
      type: 'run.start',
      client_run_id: randomUUID(),
      message,
      attachments: [],
      tools: { web_search: true, computer_use: true, subagents: true },
      required_tools: { web_search: false, computer_use: false, image_generation: false },
      commands: [],
      capabilities: [],
      workspace: { root: folder, outputs: folder, intermediate: folder, subagents: folder },
      ...more,
    });
  }

  /** Returns the next frame of a type. Skips the frames before it. */
  async next<Type extends ServiceFrame['type']>(type: Type): Promise<Frame<Type>> {
    for (;;) {
      while (this.#read < this.frames.length) {
        const frame = this.frames[this.#read++];
        if (frame?.type === type) return frame as Frame<Type>;
      }
      await once(this.socket, 'message');
    }
  }

  async closeCode(): Promise<number> {
    const [code] = await once(this.socket, 'close');
    return code;
  }

  async leave(): Promise<void> {
    this.socket.close();
    await once(this.socket, 'close');
  }

  /** Runs the next tool call and sends its result. */
  async runNextTool(run: ToolRunner): Promise<void> {
    const { call_id, kind, payload } = await this.next('tool.exec_request');
    this.send({ type: 'tool.exec_result', call_id, ...(await run(kind, payload)) });
  }

  /** Runs the next shell call as the app does. */
  async runNextCommand(): Promise<string> {
    let command = '';
    await this.runNextTool(async (_kind, payload) => {
      const { commands, working_directory } = payload as unknown as ShellCallPayload;
      command = commands[0] ?? '';
      const { stdout, stderr, status } = spawnSync('/bin/bash', ['-c', command], {
        cwd: working_directory,
        encoding: 'utf8',
      });
      const outcome = { type: 'exit', exit_code: status };
      return { ok: true, result: { output: [{ stdout, stderr, outcome }] } };
    });
    return command;
  }

  async approveNext(approved = true): Promise<string> {
    const { call_id, detail } = await this.next('approval.request');
    this.send({ type: 'approval.response', call_id, approved });
    return detail;
  }

  async answer(): Promise<string> {
    return (await this.next('message.completed')).content;
  }
}
