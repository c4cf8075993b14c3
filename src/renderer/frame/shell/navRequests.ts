import { onPageEvent } from '#renderer/data/kept/pageEvents.ts'
import { onReset } from '#renderer/data/kept/resets.ts'

/**
 * Every request to open a path, from the main process and from the pages. One that comes before the shell shows waits for
 * it; of several the newest is opened.
 */
function createNavRequests() {
  let waiting: string | null = null
  let opener: ((path: string) => void) | null = null

  function take(path: unknown) {
    if (typeof path !== 'string') return
    if (opener) opener(path)
    else waiting = path
  }

  return {
    /** For the life of the page. */
    listen: () => {
      const stopPushes = window.kivo.system.onNavigate((_delivery, path) => take(path))
      const stopEvents = onPageEvent('kivo-navigate', take)
      return () => {
        stopPushes()
        stopEvents()
      }
    },
    /** For as long as the shell shows. */
    serve: (open: (path: string) => void) => {
      opener = open
      const path = waiting
      waiting = null
      if (path !== null) open(path)
      return () => {
        if (opener === open) opener = null
      }
    },
    /** What someone asked for isn't opened for the next person. */
    clear: () => {
      waiting = null
    },
  }
}

export const navRequests = createNavRequests()
onReset(navRequests.clear)
