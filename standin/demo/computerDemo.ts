/*
 * Plays what can happen to this computer's connection and sign-in: a phone asking for its lines, a
 * lost network and an ended session. The `offline` flag is shared by the toggle and the label of
 * its button, which is worked out each time the actions are asked for.
 */
import { spacedCode } from '#shared/account/devices.ts'
import { keyRecords } from '#standin/keyRecords.ts'
import { playPhone } from '#standin/playPhone.ts'
import { endSessions } from '#standin/world.ts'

import type { Demo, DemoService } from './demo.ts'
import { DEMO } from './demoPractice.ts'

export function computerDemo({ world, router, signal }: DemoService): Demo {
  let offline = false

  /** Kivo learns of it when it reconnects. */
  function endSession(code: string) {
    // The predicate accepts every session. They are ended before the socket drops, so that the
    // reconnect already meets the code.
    endSessions(world, () => true, code)
    signal.drop()
  }

  async function askForLines({ sub = DEMO.colleague }): Promise<string> {
    const id = await playPhone({ world }, sub, { name: 'iPhone' }).ask()
    // The answer of `ask` is matched to the stored request. Without a match the code is empty.
    const code = keyRecords(world).requests.find(({ request_id }) => request_id === id)?.verification_code ?? ''
    return `The phone shows the code ${spacedCode(code)}.`
  }

  function toggleNetwork(): string {
    offline = !offline
    // The root path stays reachable because it serves the page whose button ends the outage.
    router.reachOnly((path) => !offline || path === '/')
    signal.answerHandshakes(!offline)
    // Dropped only after handshakes are refused, or a quick reconnect could get through.
    if (offline) signal.drop()
    return offline ? 'Kivo can’t reach the service now.' : 'The service is back.'
  }

  return {
    title: 'This computer',
    actions: () => [
      {
        label: 'A new phone asks for its lines',
        fields: [
          {
            name: 'sub',
            label: 'Whose phone',
            value: [
              { value: DEMO.colleague, label: 'Sam Okafor' },
              { value: DEMO.owner, label: 'Dana Reyes' },
            ],
          },
        ],
        run: askForLines,
      },
      { label: offline ? 'Go back online' : 'Go offline', run: toggleNetwork },
      {
        label: 'Lock this computer',
        run: () => {
          endSession('AUTH_EXPIRED')
          return 'The sign-in has expired, so Kivo locks in a moment. On Linux only a new sign-in opens it.'
        },
      },
      {
        label: 'End the session',
        run: () => {
          endSession('SESSION_SIGNED_OUT')
          return 'The session was ended from elsewhere. Kivo says so in a moment.'
        },
      },
    ],
  }
}
