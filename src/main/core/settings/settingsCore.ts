/*
 * Reads and changes a practice's settings at the service, and creates the practice when a person
 * starts. Reads and setup steps reject on failure, whereas saves resolve to an answer with a code
 * and a message for the screen. The saves share one PATCH helper that logs failures and leaves the
 * wording to its caller. Answers are converted field by field, since their shape isn't taken for
 * granted.
 */
import { bodyOrThrow, byStatus } from '#main/core/api/bodyOrThrow.ts'
import type { ActiveSession } from '#main/core/lateBound.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { refusalOf, type ApiRequest, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { CallerIdAnswer, CallerIdSync, Membership, NewPractice, SaveAnswer } from '#shared/ipcChannels/core.ts'
import { isPoweredByPlace, type PoweredByPlace } from '#shared/practice/poweredBy.ts'
import {
  errorMessageIn,
  isRecordObject,
  listOf,
  numberOrNull,
  recordOf,
  textOf,
  textOr,
  textOrNull,
} from '#shared/values/read.ts'

const CALLER_ID_LENGTH = 200

export interface SettingsDeps {
  request: ApiRequest
  activeSession: () => Promise<ActiveSession | null>
  /** Reads again what calls show of the practice. */
  refreshPlace: () => Promise<void>
  warn: LogEvent
}

export function createSettings({ request, activeSession, refreshPlace, warn }: SettingsDeps) {
  // Rejects unless there is both a token and a practice, so callers stop before a request is made.
  async function requirePractice(): Promise<ActiveSession> {
    const active = await activeSession()
    if (!active?.token || !active.practiceId) throw new Error('No active session')
    return active
  }

  async function read(path: string, failure: string): Promise<unknown> {
    await requirePractice()
    return bodyOrThrow(failure, await request(path), byStatus)
  }

  // Unlike the PATCH below, this POST isn't marked repeatable.
  async function setUp(path: string, tag: string, body: object): Promise<{ ok: true }> {
    await requirePractice()
    bodyOrThrow(tag, await request(path, { method: 'POST', body }))
    return { ok: true }
  }

  /** A practice must not be created twice, so a lost response is settled by listing the person's practices. */
  async function bootstrapPractice(given: NewPractice): Promise<{ ok: true }> {
    const { userEmail } = await requirePractice()
    const { practice_name: name, practice_type: type } = given
    const answer = await request('/onboarding/bootstrap', {
      method: 'POST',
      body: {
        first_name: userEmail?.split('@')[0] ?? '',
        last_name: '',
        practice_name: name,
        practice_type: type,
      },
    })
    // Memberships are listed only when the outcome is unknown; a refusal goes straight to the
    // throw below. If the listing fails too, it comes back empty and the lost answer is thrown.
    const exists = answer.outcome === 'unknown' && (await memberships()).some((practice) => practice.name === name)
    if (!exists) bodyOrThrow('bootstrap_practice_failed', answer)
    return { ok: true }
  }

  async function savePractice(patch: Record<string, unknown>, event: string): Promise<ServiceAnswer> {
    const answer = await request('/practice', { method: 'PATCH', body: patch, repeatable: true })
    // Only a 200 counts as saved, so even a 204 is logged here and reported as a failure by the
    // callers.
    if (answer.status !== 200) warn(event, { status: answer.status, code: refusalOf(answer).code })
    return answer
  }

  async function setBrandColor(hex: unknown): Promise<SaveAnswer> {
    // Null passes and is sent as it is. A string needs # and exactly six hex digits, so #3F6E5 is
    // refused without a request.
    if (hex !== null && !(typeof hex === 'string' && /^#[0-9a-f]{6}$/i.test(hex))) {
      return { ok: false, code: 'invalid_input', message: 'Use a colour like #3F6E5E.' }
    }
    await requirePractice()
    const answer = await savePractice({ brand_color: hex }, 'brand_color_save_failed')
    if (answer.status === 200) return { ok: true }
    const message = messageOf(answer) ?? 'The colour couldn’t be saved. Try again.'
    return { ok: false, code: refusalOf(answer).code, message }
  }

  async function setPoweredBy(patch: unknown): Promise<SaveAnswer> {
    // Unknown places and values that aren't booleans are dropped silently. The patch is refused
    // only when nothing is left of it.
    const switches = Object.entries(recordOf(patch)).filter(
      (entry): entry is [PoweredByPlace, boolean] => isPoweredByPlace(entry[0]) && typeof entry[1] === 'boolean',
    )
    if (switches.length === 0) return { ok: false, code: 'invalid_input', message: 'Nothing to change.' }
    await requirePractice()
    const answer = await savePractice({ powered_by: Object.fromEntries(switches) }, 'powered_by_save_failed')
    if (answer.status === 200) return { ok: true }
    const denied = answer.status === 403
    return {
      ok: false,
      code: refusalOf(answer).code,
      message: denied ? 'Only the practice owner or an admin can change this.' : 'That couldn’t be saved. Try again.',
    }
  }

  async function setCallerIdName(given: unknown): Promise<CallerIdAnswer> {
    // A missing session, or a failure to get one, becomes a 401 answer here instead of a rejection
    // as in the other saves.
    const active = await activeSession().catch(() => null)
    if (!active?.token || !active.practiceId) {
      return { ok: false, status: 401, code: 'no_session', message: 'Sign in again.' }
    }
    // Longer names are cut to 200 characters, not refused. Anything but a string is sent as null.
    const name = typeof given === 'string' ? given.slice(0, CALLER_ID_LENGTH) : null
    const answer = await savePractice({ caller_id_name: name }, 'caller_id_save_failed')
    if (answer.status === 200) {
      // Not awaited: the name is already saved, so the answer doesn't wait for the refresh.
      void refreshPlace()
      return { ok: true, caller_id: callerIdSyncOf(recordOf(answer.data).caller_id) }
    }
    const { status } = answer
    const message = messageOf(answer) ?? 'Couldn’t save.'
    return { ok: false, status, code: refusalOf(answer).code, message }
  }

  async function memberships(): Promise<Membership[]> {
    const { outcome, data } = await request('/memberships')
    // A failed request gives an empty list as well, so an empty result doesn't prove that the
    // person has no practice.
    return outcome === 'done' ? listOf(recordOf(data).memberships).flatMap(membershipFrom) : []
  }

  return {
    // A null body becomes an empty object, so callers can read fields from it.
    getMe: async () => (await read('/me', 'me_fetch_failed')) ?? {},
    getSnapshot: () => read('/settings/snapshot', 'settings_snapshot_failed'),
    bootstrapPractice,
    completeSetup: ({ signer_name }: { signer_name: string }) =>
      setUp('/onboarding/complete-setup', 'complete_setup_failed', { signer_name }),
    setBrandColor,
    setPoweredBy,
    setCallerIdName,
    memberships,
  }
}

/**
 * Status 0 means that no usable response came, so there are no words of the service to show and
 * the caller's own text is used.
 */
const messageOf = ({ status, data }: ServiceAnswer) => (status === 0 ? null : errorMessageIn(data))

/**
 * Returns a list of one or none, so that flatMap drops an entry without a practice id. The display
 * name goes before the plain name.
 */
function membershipFrom(value: unknown): Membership[] {
  const { practice: given, role } = recordOf(value)
  const practice = recordOf(given)
  const id = textOrNull(practice.id)
  if (!id) return []
  return [
    {
      practice_id: id,
      name: textOrNull(practice.display_name) ?? textOf(practice.name),
      brand_color: textOr(practice.brand_color, null),
      role: textOr(role, null),
    },
  ]
}

/** The lines on which the new name has, or hasn't, been taken. */
function callerIdSyncOf(value: unknown): CallerIdSync | null {
  // Null says that the service reported nothing about the lines, which differs from a report whose
  // counts are all 0.
  if (!isRecordObject(value)) return null
  const sync = value
  return {
    set: numberOrNull(sync.set) ?? 0,
    failed: numberOrNull(sync.failed) ?? 0,
    toll_free: numberOrNull(sync.toll_free) ?? 0,
    failed_lines: listOf(sync.failed_lines).flatMap((entry) => {
      // A failed line without a text id is left out of the list, while the failed count stays as
      // the service gave it.
      const { line_id: id, display_name: name, telnyx_number: number } = recordOf(entry)
      return typeof id === 'string'
        ? [{ line_id: id, display_name: textOr(name, null), telnyx_number: textOr(number, null) }]
        : []
    }),
  }
}
