const { pathToFileURL } = require('node:url');

// Some packages name their scripts without the ending.
module.exports = (script) => import(pathToFileURL(require.resolve(script)));
