import type { ApiResponse, ApiClient } from '#main/core/api/makeClient.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import { PASSWORD_CHECK_UNAVAILABLE } from '#main/core/kivoConfig.ts'
import type { ActiveSession } from '#main/core/lateBound.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { decodeJwtPayload } from '#main/core/session/sessionClaims.ts'
import { errorIn, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

export interface PasswordCheckDeps {
  api: ApiClient
  /** Asks the identity provider; the key goes into its address and never into the log. */
  provider: (
    apiKey: string,
    body: { email: string; password: string; returnSecureToken: false },
  ) => Promise<ApiResponse>
  providerKey: () => string
  environment: string
  activeSession: () => Promise<ActiveSession | null>
  setEmail: (practiceId: string, email: string) => void
  warn: LogEvent
  error: LogEvent
}

/** Tells whether a typed password is the account's. No token of the provider is kept. */
export function createPasswordCheck(deps: PasswordCheckDeps) {
  const { api, activeSession } = deps

  async function emailOfAccount({ token, practiceId }: ActiveSession): Promise<string | null> {
    try {
      const { status, data } = await api('/me', { token })
      const body = recordOf(data)
      const account = recordOf(recordOf(body.data ?? body).account)
      const email = textOrNull(account.primary_email)
      if (status >= 400 || !email?.includes('@')) return null
      if (practiceId) deps.setEmail(practiceId, email)
      return email
    } catch {
      return null
    }
  }

  async function verifyPassword(password: string): Promise<{ ok: true }> {
    const session = await activeSession()
    const claimed = session?.token ? textOrNull(decodeJwtPayload(session.token)?.email) : null
    const email = session?.userEmail || claimed || (session?.token ? await emailOfAccount(session) : null)
    if (!email) throw new Error('No active session')
    const key = deps.providerKey()
    if (!key) {
      const message = 'Set the build setting BUILD_KIVO_FIREBASE_API_KEY'
      deps.error('verify_password_no_firebase_key', { environment: deps.environment, message })
      throw new Error(PASSWORD_CHECK_UNAVAILABLE)
    }
    const { status, data } = await deps.provider(key, { email, password, returnSecureToken: false })
    // A page that stands in the place of the answer says nothing about the password, whatever its status.
    if (data === null) throw new Error('PASSWORD_CHECK_UNREACHABLE')
    if (succeeded({ status })) return { ok: true }
    const body = recordOf(data)
    const reason = textOf(recordOf(body.error).message)
    // An outage or a pause after many tries says nothing about the password, so it must not count as a wrong one.
    if (status >= 500 || status === 429 || reason.startsWith('TOO_MANY_ATTEMPTS'))
      throw new Error('PASSWORD_CHECK_UNREACHABLE')
    if (body.mfaPendingCredential || /MFA|MULTI_FACTOR|SECOND_FACTOR/.test(reason)) return { ok: true }
    deps.warn('verify_password_failed', {
      email_source: session?.userEmail ? 'session' : 'jwt',
      firebase_error: reason,
    })
    throw new Error('INVALID_CREDENTIALS')
  }

  async function changeEmail(newEmail: string): Promise<{ ok: true }> {
    const session = await activeSession()
    if (!session?.token) throw new Error('No active session')
    const { status, data } = await api('/me/change-email', {
      method: 'POST',
      token: session.token,
      body: { new_email: newEmail },
    })
    if (status < 400) return { ok: true }
    const taken = errorIn(data).code === 'EMAIL_IN_USE'
    throw new Error(taken ? 'This email is already in use.' : 'Failed to change email.')
  }

  return { verifyPassword, changeEmail }
}
