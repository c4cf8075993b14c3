import type { ApiResponse, ApiClient } from '#main/core/api/makeClient.ts'
import type { ActiveSession } from '#main/core/lateBound.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { decodeJwtPayload } from '#main/core/session/sessionClaims.ts'
import { ONBOARDING_PRACTICE, practiceOrNull, type SessionContext } from '#shared/account/session.ts'
import { HOUR_MS } from '#shared/time/day.ts'
import { errorIn, idOf, recordOf, textOrNull } from '#shared/values/read.ts'

import { contextFrom, personName } from './sessionRecords.ts'

export interface SessionContextDeps {
  api: ApiClient
  broker: ApiClient
  session: {
    active: () => Promise<ActiveSession | null>
    clear: () => void
    store: (session: ActiveSession) => Promise<void>
    setEmail: (practiceId: string, email: string) => void
  }
  registerDevice: (practiceId: string, token: string) => Promise<boolean>
  /** Updates everything that shows or uses the practice's name. */
  setPractice: (practiceId: string, name: string) => void
  /** The end-to-end mode takes the session from the broker without a stored token. */
  testMode: boolean
  now: () => number
  serviceNow: () => number
  clockIsWrong: () => boolean
  info: LogEvent
  warn: LogEvent
}

const PLACEHOLDER_TOKEN = 'end-to-end-session'

/** Says who is signed in, in which practice, asking the service anew at every call. */
export function createSessionContext(deps: SessionContextDeps) {
  const { api, broker, session, now, info, warn } = deps

  function hasExpired({ token, tokenExpiry }: ActiveSession, at = now()): boolean {
    if (tokenExpiry !== null && tokenExpiry > 0) return tokenExpiry <= at
    const exp = decodeJwtPayload(token)?.exp
    return typeof exp === 'number' && exp * 1000 <= at
  }

  function failFor({ status, data }: ApiResponse): Error {
    const code = textOrNull(errorIn(data).code)
    warn('session_me_failed', { status, code })
    return new Error(`Failed to fetch session details (${status})`)
  }

  /** As far as this computer knows; the service may have ended the sign-in. */
  async function isSignedIn(): Promise<boolean> {
    const stored = await session.active()
    return !!stored?.token && !hasExpired(stored)
  }

  /** In the end-to-end mode: a session for whomever the broker names. */
  async function sessionOfTestMode(): Promise<{ stored: ActiveSession; answer: ApiResponse } | null> {
    const answer = await broker('/session/me')
    if (answer.status === 401 || answer.status === 403) return null
    if (answer.status >= 400 || !answer.data) throw failFor(answer)
    const body = recordOf(answer.data)
    const practice = recordOf(body.practice)
    const stored = {
      practiceId: idOf(practice.practice_id) ?? idOf(practice.id) ?? idOf(body.practice_id) ?? '',
      token: PLACEHOLDER_TOKEN,
      tokenExpiry: now() + HOUR_MS,
      userEmail: textOrNull(recordOf(body.user).email),
    }
    await session.store(stored)
    return { stored, answer }
  }

  async function nameFromSnapshot(token: string): Promise<string | undefined> {
    try {
      const { status, data } = await api('/settings/snapshot', { token })
      const { first_name, last_name } = recordOf(recordOf(data).user)
      return status === 200 ? personName({ first_name, last_name }) : undefined
    } catch (error) {
      warn('snapshot_name_fetch_failed', { error: String(error) })
      return undefined
    }
  }

  async function displayName(token: string): Promise<string | null> {
    try {
      const { status, data } = await api('/practice/business-info', { token })
      return status === 200 ? textOrNull(recordOf(data).display_name) : null
    } catch {
      return null
    }
  }

  async function getSession(): Promise<SessionContext | null> {
    const active = await session.active()
    const test = !active?.token && deps.testMode ? await sessionOfTestMode() : null
    const stored = active?.token ? active : test?.stored
    if (!stored) return null
    if (hasExpired(stored)) {
      // Another sign-in would expire just the same, so the session waits for the clock to be set.
      if (deps.clockIsWrong() && !hasExpired(stored, deps.serviceNow())) throw new Error('CLOCK_WRONG')
      warn('session_expired_local', { practice_id: stored.practiceId })
      session.clear()
      return null
    }
    const { token } = stored
    const answer = test?.answer ?? (await broker('/session/me', { token }))
    if (answer.status === 401 || answer.status === 403) {
      warn('session_expired_remote', { status: answer.status })
      await endUnlessReplaced(token)
      return null
    }
    if (answer.status >= 500 && hasExpired(stored)) {
      info('session_expired_remote_500')
      await endUnlessReplaced(token)
      return null
    }
    if (answer.status >= 400 || !answer.data) throw failFor(answer)

    const context = contextFrom(answer.data, { claims: decodeJwtPayload(token), expiresAt: stored.tokenExpiry })
    if (!context.user_name) {
      const name = await nameFromSnapshot(token)
      if (name) context.user_name = name
    }
    const shown = await displayName(token)
    if (shown) context.practice_display_name = shown
    // While the service answered, someone may have signed out or switched; this answer is no longer about them.
    if (await isReplaced(token)) return getSession()

    if (practiceOrNull(context.practice_id)) {
      deps.setPractice(context.practice_id, shown ?? context.practice_name)
      if (stored.practiceId !== ONBOARDING_PRACTICE) {
        const registered = await deps.registerDevice(context.practice_id, token)
        if (await isReplaced(token)) return getSession()
        if (!registered) throw new Error('device_key_registration_failed')
      }
    }
    session.setEmail(stored.practiceId, context.user_email)
    return context
  }

  const isReplaced = async (token: string) => (await session.active())?.token !== token

  /** The refusal is about the token that was asked with, never about a session stored since. */
  async function endUnlessReplaced(token: string): Promise<void> {
    if (!(await isReplaced(token))) session.clear()
  }

  return { getSession, isSignedIn }
}
