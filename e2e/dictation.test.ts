import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestService } from '../src/service/testing/TestService';
import { App } from './driver/App';
import { signedInAt } from './driver/signedInAt';

let service: TestService;
let app: App;

beforeEach(async () => {
  // Only a hosted service offers dictation.
  service = await TestService.start();
  app = await App.start(await signedInAt(service));
  await app.openFolderWith({ 'wood.txt': 'oak\n' });
});
afterEach(async () => {
  await app?.end();
  service.end();
});

/** Replaces the microphone with a silent one, and the transcription with the same text each time. */
function installMicrophone(text: string): void {
  const { fetch } = globalThis;
  navigator.mediaDevices.getUserMedia = async () => {
    const context = new AudioContext();
    const { stream } = context.createMediaStreamDestination();
    Object.assign(globalThis, { microphone: stream.getTracks()[0] });
    return stream;
  };
  globalThis.fetch = async (input, init) => {
    const address = input instanceof Request ? input.url : String(input);
    return address.endsWith('/transcriptions') ? Response.json({ text }) : fetch(input, init);
  };
}

async function dictate(): Promise<void> {
  await app.person.press('Dictate a message');
  await app.person.page.waitForSelector('::-p-aria(Stop recording)');
  // Shorter recordings are discarded.
  await wait(600);
  expect(await isMicrophoneOpen()).toBe(true);
}

const isMicrophoneOpen = () => app.person.page.evaluate('microphone.readyState === "live"');

test('dictated text is sent together with the typed message', async () => {
  const { person } = app;
  await person.page.evaluate(installMicrophone, ' the folder ');
  await person.page.keyboard.type('list');
  await dictate();
  await person.press('Send voice message');
  await person.sees('contains:');
});

test('the microphone closes when its chat is hidden or left, and the text stays in the message box', async () => {
  const { person } = app;
  await app.write('list');
  await person.sees(/Worked for/);
  await person.page.evaluate(installMicrophone, 'Count the doors.');

  await dictate();
  await person.press('New chat');
  await expect.poll(isMicrophoneOpen).toBe(false);
  await person.click('List');
  await person.sees('Count the doors.');

  await dictate();
  await person.press('Back to projects');
  await expect.poll(isMicrophoneOpen).toBe(false);
  await person.click('Harbour House');
  await person.sees('Count the doors. Count the doors.');
});
