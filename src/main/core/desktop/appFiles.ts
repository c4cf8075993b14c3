/*
 * Answers page requests from one folder on disk, with the given headers on each reply. A path
 * outside the folder or with an unlisted ending gives null, and a file that cannot be read gives a
 * 404.
 */
import { readFile } from 'node:fs/promises'
import { extname, join, normalize, sep } from 'node:path'

import type { Reply } from '#shell/api.ts'

/**
 * Also the list of what may be served: an ending that is missing here is not answered.
 */
const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.pfb': 'application/octet-stream',
  '.bcmap': 'application/octet-stream',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.wasm': 'application/wasm',
}

/** Serves the built screens to our own browser. Nothing outside their folder is ever read. */
export function createAppFiles(folder: string, headers: Readonly<Record<string, string>>) {
  return async (url: string): Promise<Reply | null> => {
    // Decoding comes before normalising, so that an encoded "..%2F" is resolved as well before the
    // folder check.
    const path = normalize(join(folder, decodeURIComponent(new URL(url).pathname)))
    const type = TYPES[extname(path)]
    // The separator matters: without it "/app/renderer-old/a.js" would pass for the folder
    // "/app/renderer".
    if (!path.startsWith(folder + sep) || !type) return null
    try {
      const body = await readFile(path)
      return { status: 200, headers: { ...headers, 'Content-Type': type, 'X-Content-Type-Options': 'nosniff' }, body }
    } catch {
      return { status: 404, headers, body: '' }
    }
  }
}
