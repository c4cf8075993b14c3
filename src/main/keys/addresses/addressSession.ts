import type { KeyRequest } from '#main/keys/keyRequest.ts'
import type { SignedIn, WhoIsSignedIn } from '#main/keys/signedIn.ts'

import { readMembers, type Member } from './addressRequests.ts'

/** Whose address keys are in memory. What other files keep for a session belongs to this object, and is gone with it. */
export interface AddressSession {
  practiceId: string | null
  sub: string | null
}

/** One piece of work of one session. Its requests reject once the session has ended or the keys were cleared. */
export interface Turn extends Pick<SignedIn, 'request'> {
  practiceId: string
  deviceId: string
  sub: string | null
  session: AddressSession
  isLive: () => boolean
  /** False once a request got no answer, so that the work has to be repeated. */
  isAnswered: () => boolean
  /** The practice's people; null when they couldn't be read. */
  members: () => Promise<Member[] | null>
}

/** What a file remembers of each session. Work that outlives its session still reaches only that session's. */
export function perSession<State>(fresh: () => State): (session: AddressSession) => State {
  const states = new WeakMap<AddressSession, State>()
  return (session) => {
    const state = states.get(session) ?? fresh()
    states.set(session, state)
    return state
  }
}

const newSession = (): AddressSession => ({ practiceId: null, sub: null })

export function createAddressSessions(whoIsSignedIn: WhoIsSignedIn, onEnd: (session: AddressSession) => void) {
  let current = newSession()

  function clear(): void {
    onEnd(current)
    current = newSession()
  }

  function belongTo(practiceId: string): AddressSession {
    if (current.practiceId && current.practiceId !== practiceId) clear()
    current.practiceId = practiceId
    return current
  }

  async function begin(): Promise<Turn | null> {
    const me = await whoIsSignedIn()
    if (!me?.practiceId || !me.deviceId) return null
    const session = belongTo(me.practiceId)
    session.sub = me.sub ?? session.sub
    const isLive = () => session === current && !me.ended()
    let isAnswered = true
    const request: KeyRequest = async (path, call) => {
      const answer = await me.request(path, call)
      if (answer.status === 0 || answer.status >= 500) isAnswered = false
      if (!isLive()) throw new Error('SESSION_ENDED_MEANWHILE')
      return answer
    }
    const turn = { practiceId: me.practiceId, deviceId: me.deviceId, sub: session.sub, session, isLive, request }
    let reading: ReturnType<typeof readMembers> | undefined
    return { ...turn, isAnswered: () => isAnswered, members: () => (reading ??= readMembers(request)) }
  }

  return { current: () => current, clear, belongTo, begin }
}
