const STYLE = `
  :root { color-scheme: light dark; background: canvas; color: canvastext; font: 15px/1.5 system-ui }
  body { display: grid; align-content: center; min-height: 100vh; margin: 0 40px; overflow-wrap: anywhere }
  h1 { font-size: 18px; margin: 0 0 8px }
  p { margin: 0 }`;

/** Returns the address of an error page, for users who don't see the terminal. */
export function failurePage(title: string, reason: string): string {
  const text = reason.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
  const page = `<title>Dolva</title><style>${STYLE}</style><h1>${title}</h1><p>${text}</p>`;
  return `data:text/html;charset=utf-8,${encodeURIComponent(page)}`;
}
