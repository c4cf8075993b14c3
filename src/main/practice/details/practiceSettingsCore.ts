/*
 * Changes a practice's settings through the signed-in API and turns failures into text for the
 * screen. Plain changes go through one helper that returns the answer's record or throws. A logo
 * takes three steps in a fixed order: ask for a storage grant, store the bytes, then finalize. The
 * session is noted before the first step and compared before the last. The error text UNKNOWN
 * marks a change whose result can't be told.
 */
import type { LogEvent } from '#main/core/logEvent.ts'
import type { ApiRequest, ServiceAnswer, ServiceCall } from '#main/core/signedInRequest.ts'
import { imageKindOf } from '#shared/files/imageKinds.ts'
import type { PictureFile } from '#shared/files/pictureFile.ts'
import { logoProblem } from '#shared/practice/practiceLogo.ts'
import { errorCodeIn, errorMessageIn, recordOf, textOf } from '#shared/values/read.ts'

export interface PracticeSettingsDeps {
  request: ApiRequest
  putToStorage: (grant: unknown, bytes: Uint8Array) => Promise<boolean>
  /**
   * Calling it notes the current session and returns a check that tells later whether that session
   * still holds.
   */
  epochGuard: () => () => boolean
  warn: LogEvent
}

/**
 * Keyed by the service's error codes. uploadLogo also takes its own wrong-type sentence from here,
 * so a local and a remote refusal read alike.
 */
const REFUSALS = new Map([
  ['slug_unavailable', 'That link is taken. Try another.'],
  ['invalid_practice_slug', 'Use 3 to 50 lowercase letters, numbers and dashes.'],
  ['unsupported_type', 'Use a PNG or JPG.'],
  ['logo_too_large', 'Logos can be up to 2 MB.'],
  ['FORBIDDEN', 'Only the practice owner or an admin can change this.'],
])

const LOGO_FAILED = 'The logo didn’t upload. Try again.'

function sentenceFor({ status, data }: ServiceAnswer, fallback: string): string {
  const code = errorCodeIn(data) ?? ''
  // The request never reached the service, so any message here is the API client's own.
  if (status === 0 || code === 'NO_SESSION') return fallback
  // A known code comes first, then the status, then the service's own message, then the fallback.
  // A 404 with slug_unavailable therefore says the link is taken, while a 404 with an unlisted
  // code asks for a newer server.
  return REFUSALS.get(code) ?? (status === 404 ? 'This needs a newer Kivo server.' : (errorMessageIn(data) ?? fallback))
}

/** The practice's time zone, form link and logo. Errors are sentences for the screen. */
export function createPracticeSettings({ request, putToStorage, epochGuard, warn }: PracticeSettingsDeps) {
  // The caller's fallback is used only for a refusal without a better sentence. An unknown outcome
  // is kept apart, because saying the change failed could be untrue.
  async function change(path: string, call: ServiceCall, fallback: string): Promise<Record<string, unknown>> {
    const answer = await request(path, { ...call, usable: (data) => data !== null })
    if (answer.outcome === 'done') return recordOf(answer.data)
    throw new Error(answer.outcome === 'unknown' ? 'UNKNOWN' : sentenceFor(answer, fallback))
  }

  async function uploadLogo({ mime, dataB64 }: PictureFile): Promise<{ url: string }> {
    const bytes = Buffer.from(dataB64, 'base64')
    const kind = imageKindOf(bytes)
    // The declared type and the size are judged first, then the bytes themselves. A file sent as
    // image/png whose bytes are 1, 2, 3, 4 passes the type test but has no known kind, so it is
    // refused.
    const problem = logoProblem({ type: mime, size: bytes.length }) ?? (kind ? null : REFUSALS.get('unsupported_type'))
    if (problem) throw new Error(problem)
    // Taken before the first request, so a session change during either the grant or the upload is
    // noticed.
    const isCurrent = epochGuard()
    // The type sent comes from the bytes, not from the caller's mime.
    const about = { content_type: kind, size_bytes: bytes.length }
    const granted = await request('/uploads/logo/initiate', { method: 'POST', body: about })
    // This only asks for a place to store the file, so a lost answer has changed nothing.
    if (granted.outcome !== 'done') throw new Error(sentenceFor(granted, LOGO_FAILED))
    const grant = recordOf(granted.data)
    // A thrown storage error is logged and becomes false, so it ends in the same sentence as a
    // plain refusal.
    const stored = await putToStorage(grant, bytes).catch((error: unknown) => {
      warn('logo_upload_failed', { error: String(error) })
      return false
    })
    // Finalized in a later session, the logo would become another practice's.
    if (!stored || !isCurrent()) throw new Error(LOGO_FAILED)
    // The path comes from the grant and ties the finalize request to the stored bytes.
    const body = { gcs_path: grant.gcs_path }
    const url = textOf((await change('/uploads/logo/finalize', { method: 'POST', body }, LOGO_FAILED)).url)
    // Shown without its address, the logo would look removed.
    if (!url) throw new Error('UNKNOWN')
    return { url }
  }

  return {
    setTimezone: async (timezone: string) => {
      // Setting the same value twice leaves the same result, so this change can be marked
      // repeatable.
      const call = { method: 'PATCH', body: { timezone }, repeatable: true }
      await change('/practice', call, 'The time zone couldn’t be saved. Try again.')
    },
    setSlug: async (slug: string) => {
      const call = { method: 'PATCH', body: { practice_slug: slug }, repeatable: true }
      const { practice_slug } = await change('/practice/slug', call, 'The link couldn’t be changed. Try again.')
      // If the answer doesn't name the slug, the one asked for is returned, so the screen still
      // has a link to show.
      return { practice_slug: textOf(practice_slug) || slug }
    },
    uploadLogo,
    removeLogo: async () => {
      await change('/uploads/logo', { method: 'DELETE' }, 'The logo couldn’t be removed. Try again.')
    },
  }
}
