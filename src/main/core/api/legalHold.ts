import { createListeners } from '#main/core/async/listeners.ts'
import { recordOf, textsIn } from '#shared/values/read.ts'

const LEGAL_ACCEPTANCE_REQUIRED = 'LEGAL_ACCEPTANCE_REQUIRED'

const released = createListeners()
let documents: string[] | null = null

/** While updated terms wait to be accepted, the API client refuses most signed-in requests without sending them. */
export const legalHold = {
  required: () => documents && [...documents],
  isHeld: () => documents !== null,
  hold: (named: unknown) => {
    const list = textsIn(named)
    documents = list.length > 0 ? list : (documents ?? ['terms'])
  },
  release: () => {
    if (!documents) return
    documents = null
    released.tell()
  },
  /**
   * Applies responses of the legal service. They also list terms that aren't enforced yet, so they can end or update a
   * hold but never start one.
   */
  follow: (status: unknown) => {
    const { required } = recordOf(status)
    if (!Array.isArray(required)) return
    if (required.length === 0) legalHold.release()
    else if (documents) legalHold.hold(required)
  },
  onRelease: released.add,
  heldResponse: () => ({
    status: 428,
    data: {
      error: {
        code: LEGAL_ACCEPTANCE_REQUIRED,
        message: 'Updated terms must be accepted before continuing',
        details: { required: [...(documents ?? [])] },
      },
    },
  }),
  /** At the end of a session: clears the hold without notifying those who wait for its release. */
  reset: () => {
    documents = null
  },
}

export function isLegalAnswer(status: number, code: unknown): boolean {
  return status === 428 && code === LEGAL_ACCEPTANCE_REQUIRED
}

const READABLE = ['/me', '/session/me', '/settings/snapshot']

// Calls can still be placed, answered and ended. Recordings and the marks after a call wait.
const CALL_PATHS = [
  /^\/lines\/[^/]+\/(call-identity|sip-credentials|emergency-dialled)$/,
  /^\/lines\/[^/]+\/calls\/(answer|hangup|voicemail|send-to-ai|hold|unhold)$/,
  /^\/me\/calls\/ring-identity$/,
  /^\/devices\/ring-login(\/challenge)?$/,
  /^\/calls\/decline$/,
  /^\/practice\/emergency-dialled$/,
]

const EXEMPT = [
  /^\/legal\//,
  /^\/devices\/(register|session-key|proof-key)$/,
  /^\/passkey\/(register\/|assert\/|status$)/,
  /^\/auth\//,
  /^\/(invites|onboarding)/,
  /^\/(internal\/|health$)/,
  /^\/users\/me\/key-salt$/,
  ...CALL_PATHS,
]

export function isLegalExemptPath(method: string, pathAndQuery: string): boolean {
  const [path = ''] = pathAndQuery.split('?')
  if (READABLE.includes(path) || path.startsWith('/compliance/baa')) return method.toUpperCase() === 'GET'
  return EXEMPT.some((exempt) => exempt.test(path))
}
