import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import https from 'node:https';
import { type AddressInfo, connect, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createConnect } from './connect';
import { connectBy } from './connectBy';

/** Private key of the self-signed certificate for `service.test`. */
const KEY = `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgILiS8amWv5QWzQ5E
lkMldVfK101KUfhYomQ4ALxMTvShRANCAAQAKYsBwnywefMZOkdDX28PKxVsKFEM
fOlGfz3adkii+zeaUWKtOW/ZU7lEutMsoz+1Du+sa7mm0fKHfU80Rq62
-----END PRIVATE KEY-----`;
const CERTIFICATE = `-----BEGIN CERTIFICATE-----
MIIBZzCCAQ2gAwIBAgIBATAKBggqhkjOPQQDAjAXMRUwEwYDVQQDDAxzZXJ2aWNl
LnRlc3QwIBcNMjAwMTAxMDAwMDAwWhgPMjEyMDAxMDEwMDAwMDBaMBcxFTATBgNV
BAMMDHNlcnZpY2UudGVzdDBZMBMGByqGSM49AgEGCCqGSM49AwEHA0IABAApiwHC
fLB58xk6R0Nfbw8rFWwoUQx86UZ/Pdp2SKL7N5pRYq05b9lTuUS60yyjP7UO76xr
uabR8od9TzRGrrajSDBGMBcGA1UdEQQQMA6CDHNlcnZpY2UudGVzdDAMBgNVHRME
BTADAQH/MB0GA1UdDgQWBBTjYRfpzA2APpwm7mJH74slv1iTxjAKBggqhkjOPQQD
AgNIADBFAiEA9QQrdn1oOa6WeUU0VWZ7Ku4vLt+m3UL/uMd6KawKmHcCIBmNHT8g
VbUiqRhW16jqOq2mzhAmZdmFLjA+VLhWxwTA
-----END CERTIFICATE-----`;

async function listen(server: Server): Promise<number> {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  return (server.address() as AddressInfo).port;
}

test('requests use the configured proxy and the certificates that the system trusts', async () => {
  const service = https.createServer({ key: KEY, cert: CERTIFICATE }, (request, response) => {
    response.setHeader('connection', 'close').end(`${request.method} arrived`);
  });
  const servicePort = await listen(service);
  const asked: (string | undefined)[] = [];
  const proxy = createServer().on('connect', (request, socket) => {
    asked.push(request.url, request.headers['proxy-authorization']);
    const way = connect(servicePort, '127.0.0.1', () => socket.write('HTTP/1.1 200 Go on\r\n\r\n'));
    way
      .on('error', () => {})
      .pipe(socket.on('error', () => {}))
      .pipe(way);
  });
  const proxyPort = await listen(proxy);
  const folder = mkdtempSync(join(tmpdir(), 'dolva-network-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'trusted.pem');
  writeFileSync(file, CERTIFICATE);
  const environment = { SSL_CERT_FILE: file, https_proxy: `http://ada:secret@127.0.0.1:${proxyPort}` };

  await connectBy(createConnect('linux', environment));
  expect(await (await fetch('https://service.test/')).text()).toBe('GET arrived');
  const uploaded = new Promise<number | undefined>((resolve, reject) => {
    const request = https.request('https://service.test/', { method: 'PUT' }, (response) => {
      response.resume();
      resolve(response.statusCode);
    });
    request.on('error', reject).end('bytes');
  });
  expect(await uploaded).toBe(200);
  const credentials = `Basic ${Buffer.from('ada:secret').toString('base64')}`;
  expect(asked).toEqual(['service.test:443', credentials, 'service.test:443', credentials]);

  // A "%" in a password needn't be encoded.
  const connectTo = (https_proxy: string) =>
    createConnect('linux', { https_proxy })({ protocol: 'https:', hostname: 'model.test', port: '' });
  await connectTo(`http://ada:100%@127.0.0.1:${proxyPort}`).catch(() => {});
  expect(asked.at(-1)).toBe(`Basic ${Buffer.from('ada:100%').toString('base64')}`);

  // Nothing listens at this address, so it can only be reached through the detected proxy.
  const detect = async () => new URL(`http://127.0.0.1:${proxyPort}`);
  const connectDetected = createConnect('linux', {}, async () => ({ proxy: null, detect }));
  const socket = await connectDetected({ protocol: 'http:', hostname: '127.0.0.1', port: '1' });
  socket.destroy();
  expect(asked.slice(-2)).toEqual(['127.0.0.1:1', undefined]);

  const refusing = createServer().on('connect', (_, socket) => socket.end('HTTP/1.1 403 No\r\n\r\n'));
  const refusingPort = await listen(refusing);
  await expect(connectTo(`http://127.0.0.1:${refusingPort}`)).rejects.toThrow(
    /^The proxy 127\.0\.0\.1:\d+ refuses connections to model\.test:443 .*NO_PROXY/,
  );
  await expect(connectTo('http://127.0.0.1:1')).rejects.toThrow(
    /^The proxy 127\.0\.0\.1:1 can’t be reached \(ECONNREFUSED\)\. Check/,
  );

  // The certificate isn't valid for this name.
  await expect(fetch('https://stranger.test/')).rejects.toThrow();
});
