import { expect, test } from 'vitest';
import { proxyFor } from './proxyFor';

const env = {
  HTTPS_PROXY: 'http://proxy.office:3128',
  http_proxy: 'proxy.office:8080',
  NO_PROXY: '.intern, example.com:8443,10.0.0.7',
};

test.each([
  ['https://service.example/api', 'http://proxy.office:3128/'],
  ['http://service.example/', 'http://proxy.office:8080/'],
  ['https://nas.intern/', undefined],
  ['https://example.com/', 'http://proxy.office:3128/'],
  ['https://www.example.com:8443/', undefined],
  ['http://10.0.0.7/', undefined],
  ['http://dolva.localhost:4000/', undefined],
  ['http://[::1]:4000/', undefined],
])('the proxy for %s is %s', (address, proxy) => {
  expect(proxyFor(new URL(address), env)?.href).toBe(proxy);
});

test('no proxy is used if the environment excludes all hosts or names none', () => {
  const url = new URL('https://service.example');
  expect(proxyFor(url, { ...env, NO_PROXY: '*' })).toBeNull();
  expect(proxyFor(url, {})).toBeNull();
});
