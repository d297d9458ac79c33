// Stands in for a browser on Windows. The app steers its browser over two pipes, the file descriptors 3 and 4; this
// program connects them with browserRelay.mjs, which starts a Linux browser with the same arguments.
#include <winsock2.h>
#include <windows.h>
#include <fcntl.h>
#include <io.h>
#include <stdio.h>
#include <stdlib.h>

static SOCKET relay;

static void sendAll(const char *data, int size) {
  while (size > 0) {
    int sent = send(relay, data, size, 0);
    if (sent <= 0) ExitProcess(0);
    data += sent;
    size -= sent;
  }
}

static DWORD WINAPI passCommands(LPVOID unused) {
  static char data[65536];
  int size;
  while ((size = _read(3, data, sizeof data)) > 0) sendAll(data, size);
  // The relay closes the connection when the Linux browser has saved its profile and ended.
  shutdown(relay, SD_SEND);
  return 0;
}

int wmain(int count, wchar_t **arguments) {
  WSADATA sockets;
  WSAStartup(0x202, &sockets);
  _setmode(3, _O_BINARY);
  _setmode(4, _O_BINARY);

  const char *port = getenv("DOLVA_BROWSER_RELAY");
  struct sockaddr_in address = {AF_INET, htons(port ? atoi(port) : 0)};
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  relay = socket(AF_INET, SOCK_STREAM, 0);
  if (connect(relay, (struct sockaddr *)&address, sizeof address) != 0) {
    fprintf(stderr, "No browser relay listens on the port in DOLVA_BROWSER_RELAY.\n");
    return 1;
  }

  // Each argument ends with a zero byte, and so does the list.
  for (int i = 1; i < count; i++) {
    static char argument[32768 * 3];
    int size = WideCharToMultiByte(CP_UTF8, 0, arguments[i], -1, argument, sizeof argument, NULL, NULL);
    sendAll(argument, size);
  }
  sendAll("", 1);

  CreateThread(NULL, 0, passCommands, NULL, 0, NULL);
  static char data[262144];
  int size;
  while ((size = recv(relay, data, sizeof data, 0)) > 0) {
    for (int written = 0; written < size;) {
      int more = _write(4, data + written, size - written);
      if (more <= 0) return 0;
      written += more;
    }
  }
  return 0;
}
