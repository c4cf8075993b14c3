/*
 * Reads the e-mail settings and the usage from the service and turns each answer into a `state`.
 * The status is looked at first, and the body is parsed only below 400; a body that its parser
 * turns down becomes an error with the code `malformed`. Errors are logged with their status and
 * code, while `offline`, `off` and `forbidden` are not.
 */
import type { LogEvent } from '#main/core/logEvent.ts'
import type { ApiRequest, ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { EmailSettingsAnswer, EmailUsageAnswer } from '#shared/email/emailSettings.ts'
import { errorIn, recordOf, textOf } from '#shared/values/read.ts'

import { settingsFrom, usageFrom } from './emailSettingsRecords.ts'

export interface EmailSettingsDeps {
  request: ApiRequest
  info: LogEvent
}

function errorCode({ status, data }: ServiceAnswer): string {
  const code = textOf(errorIn(data).code)
  // Without a session, no request is made.
  if (code !== 'NO_SESSION' && /^[A-Za-z_]{1,64}$/.test(code)) return code
  // Reached by `NO_SESSION` and by codes with other signs than letters and underscores: `E2` on a
  // 403 gives `failed`.
  return status === 401 ? 'AUTH_MISSING' : 'failed'
}

export function createEmailSettings({ request, info }: EmailSettingsDeps) {
  function error(event: string, status: number, code: string) {
    info(event, { status, code })
    return { state: 'error', code } as const
  }

  async function settings(): Promise<EmailSettingsAnswer> {
    const answer = await request('/email/settings')
    const { status, data } = answer
    if (status === 0) return { state: 'offline' }
    if (status === 404) return { state: 'off' }
    const event = 'email_settings_read_failed'
    if (status >= 400) return error(event, status, errorCode(answer))
    const body = recordOf(data)
    const own = settingsFrom(body.settings)
    if (!own) return error(event, status, 'malformed')
    // Any word but `full`, or none, reads as `read_only`, so an unclear answer never widens the
    // access.
    return { state: 'ok', access: body.access === 'full' ? 'full' : 'read_only', settings: own }
  }

  async function usage(): Promise<EmailUsageAnswer> {
    const answer = await request('/email/usage')
    const { status, data } = answer
    if (status === 0) return { state: 'offline' }
    if (status === 404) return { state: 'off' }
    // Only the usage has a state of its own for a 403; `settings` reports it as an error.
    if (status === 403) return { state: 'forbidden' }
    const event = 'email_usage_read_failed'
    if (status >= 400) return error(event, status, errorCode(answer))
    const own = usageFrom(data)
    return own ? { state: 'ok', usage: own } : error(event, status, 'malformed')
  }

  return { settings, usage }
}
