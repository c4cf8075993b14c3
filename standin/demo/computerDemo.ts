import { endSessions } from '#standin/world.ts'

import type { Demo, DemoService } from './demo.ts'

export function computerDemo({ world }: DemoService): Demo {
  return {
    title: 'This computer',
    actions: () => [
      {
        label: 'End the session',
        run: () => {
          endSessions(world, () => true, 'AUTH_EXPIRED')
          return 'The session has ended. Kivo notices at its next request.'
        },
      },
    ],
  }
}
