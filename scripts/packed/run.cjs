const { pathToFileURL } = require('node:url');

// `require.resolve` is necessary because some packages omit the extension of their scripts.
module.exports = (script) => import(pathToFileURL(require.resolve(script)));
