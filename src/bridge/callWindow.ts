/*
 * Gives the page a kivoCallWindow object that sends actions and hears updates, and ignores
 * arguments of the wrong type.
 */
import { expose, on, send } from '#shell/inPage/transport.ts'

expose('kivoCallWindow', {
  send: (action: unknown, argument?: unknown) => {
    if (typeof action === 'string') send('call-window-action', action, argument)
  },
  onUpdate: (listener: unknown) => {
    if (typeof listener === 'function') on('call-window-update', (update) => void listener(null, update))
  },
})
