import { readFileSync } from 'node:fs'
import { basename, join } from 'node:path'

import { refuse, type Routes } from './router.ts'

/** The update feed: serves the releases of a folder that `npm run release` has filled. */
export function createReleases() {
  let folder: string | null = null
  const routes: Routes = {
    'GET /releases/:channel/:file': ({ params: { channel = '', file = '' } }) => {
      try {
        const body = readFileSync(join(folder ?? '', basename(channel), basename(file)))
        return { status: 200, body, headers: { 'Content-Type': 'application/octet-stream' } }
      } catch {
        return refuse(404, 'NO_RELEASE')
      }
    },
  }
  return { routes, offer: (from: string) => void (folder = from) }
}
