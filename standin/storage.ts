// The storage host: takes a file at a signed address, and refuses what a real one would.
import { randomUUID } from 'node:crypto'

import { ok, refuse, type Routes } from './router.ts'
import type { World } from './world.ts'

interface StoredFile {
  contentType: string
  size: number
  base64: string | null
}

const files = (world: World) => world.feature<Record<string, StoredFile>>('storage', () => ({}))

/** The fields that an "initiate" route answers with. */
export function grantUpload(world: World, contentType: string, size: number) {
  const id = randomUUID()
  files(world)[id] = { contentType, size, base64: null }
  return { id, upload_url: `${world.origin()}/storage/${id}`, upload_headers: { 'Content-Type': contentType } }
}

/** The pages' content security policy admits no plain-HTTP host, so pictures are served as data URLs. */
export function dataUrlOf(world: World, id: string): string | null {
  const file = files(world)[id]
  return file?.base64 ? `data:${file.contentType};base64,${file.base64}` : null
}

/** Null until the whole file has arrived. */
export function storedBytes(world: World, id: string): Buffer | null {
  const base64 = files(world)[id]?.base64
  return base64 ? Buffer.from(base64, 'base64') : null
}

export function storageRoutes(world: World): Routes {
  return {
    'GET /storage/:id': ({ params, headers }) => {
      const bytes = storedBytes(world, params.id ?? '')
      if (!bytes || headers.authorization) return refuse(403, 'SIGNATURE_MISMATCH')
      return { status: 200, body: bytes, headers: { 'Content-Type': 'application/octet-stream' } }
    },
    'PUT /storage/:id': ({ params, headers, bytes }) => {
      const file = files(world)[params.id ?? '']
      const signed = file && !headers.authorization && headers['content-type'] === file.contentType
      if (!signed || bytes.length !== file.size) return refuse(403, 'SIGNATURE_MISMATCH')
      file.base64 = bytes.toString('base64')
      return ok()
    },
  }
}
