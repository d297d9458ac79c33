import { expect, test } from 'vitest';
import { configuredService } from './localService';

const BACKEND = 'https://dolva.example/api/v1';

test.each([
  [undefined, 'https://dolva.example/auth/v1'],
  ['https://id.example/auth/v1/', 'https://id.example/auth/v1'],
  ['id.example', 'https://id.example'],
  ['127.0.0.1:8000/auth/v1', 'http://127.0.0.1:8000/auth/v1'],
])('the sign-in service %s has the address %s', (given, signInBase) => {
  expect(configuredService({ DOLVA_BACKEND: BACKEND, DOLVA_SIGN_IN: given })).toMatchObject({
    backendBase: BACKEND,
    socketBase: 'wss://dolva.example',
    signInBase,
  });
});

test.each(['http://dolva.example/api/v1', 'http://localhost:x@dolva.example', 'https://'])(
  'no token is sent to %s',
  (address) => expect(() => configuredService({ DOLVA_BACKEND: address })).toThrow('DOLVA_BACKEND must be'),
);
