/*
 * Hands the data files of the installed pdfjs-dist package to the pages. The development server
 * reads each one from the package when it is requested, and a build emits copies under the same
 * pdf/ names. Both use one list, made when the module loads.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'

import type { Plugin } from 'vite'

const PACKAGE = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'))

// The pages' policy forbids WebAssembly, so only the decoders' plain scripts are taken.
const FILES = [
  ...['cmaps', 'standard_fonts'].flatMap((folder) =>
    readdirSync(join(PACKAGE, folder)).map((name) => `${folder}/${name}`),
  ),
  'wasm/jbig2_nowasm_fallback.js',
  'wasm/openjpeg_nowasm_fallback.js',
]

/** Serves what the PDF renderer fetches by name, under /pdf/. */
export const pdfAssets: Plugin = {
  name: 'pdf-assets',
  config: () => ({ optimizeDeps: { include: ['@cantoo/pdf-lib'] } }),
  configureServer: ({ middlewares }) => {
    middlewares.use('/pdf', ({ url = '' }, response, next) => {
      // The url comes without its /pdf prefix, and only an exact name from the list matches.
      // Anything else, even a listed name with a query, goes to the next handler.
      const file = FILES.find((name) => `/${name}` === url)
      if (!file) return next()
      response.setHeader('Content-Type', file.endsWith('.js') ? 'text/javascript' : 'application/octet-stream')
      response.end(readFileSync(join(PACKAGE, file)))
    })
  },
  generateBundle() {
    for (const name of FILES) {
      this.emitFile({ type: 'asset', fileName: `pdf/${name}`, source: readFileSync(join(PACKAGE, name)) })
    }
  },
}
