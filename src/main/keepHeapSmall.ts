import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'

const AFTER_START_MS = 30_000

/** Keeps Node from holding tens of megabytes that it no longer needs. */
export function keepHeapSmall(): void {
  // Otherwise the space for short-lived objects grows to 32 MB and often stays there. The same work is as fast with 2 MB.
  setFlagsFromString('--semi-space-growth-factor=1')
  // On a quiet day, Node would look for unused objects everywhere only after hours, with 50 MB in use. That takes some
  // 10 ms, and from then on it manages with half as much.
  setTimeout(() => {
    setFlagsFromString('--expose-gc')
    runInNewContext('gc()')
  }, AFTER_START_MS).unref()
}
