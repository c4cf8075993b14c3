/*
 * Lists, changes and tests the built-in automatic e-mails of the signed-in practice. A list joins
 * the automations with the templates from a second request and is kept per practice; that copy
 * serves the offline list and supplies the template that the answer to a save leaves out. A save
 * whose answer stays lost is settled by listing again and comparing. Saving and testing also take
 * an epoch guard before their first wait, so that they can notice a session that changed in
 * between.
 */
import { holds } from '#main/core/api/holds.ts'
import type { createPracticeCache } from '#main/core/practiceCache.ts'
import type { ApiRequest } from '#main/core/signedInRequest.ts'
import type {
  BuiltinAutomation,
  BuiltinChange,
  BuiltinKey,
  BuiltinsAnswer,
  BuiltinSaved,
  BuiltinTested,
} from '#shared/email/emailAutomations.ts'
import { errorMessageIn, recordOf } from '#shared/values/read.ts'

import { builtinOf, builtinsOf, templateFor } from './emailAutomationRecords.ts'
import { safeServerText } from './writeProblems.ts'

export interface EmailAutomationsDeps {
  request: ApiRequest
  /** Rejects when nobody is signed in. */
  practiceId: () => Promise<string>
  /**
   * Calling it marks the current session; the function it returns tells later whether that session
   * still holds.
   */
  epochGuard: () => () => boolean
  cache: ReturnType<typeof createPracticeCache<BuiltinAutomation[]>>
  sendTest: (templateId: string) => Promise<BuiltinTested>
}

const AUTOMATIONS = '/email/automations'

const SAVE_TEXT = {
  forbidden: 'Only owners and admins can change automatic emails.',
  not_set_up: 'Set up email first.',
  invalid: 'That couldn’t be saved. Check the highlighted part and try again.',
  offline: 'You’re offline. Changes wait until you’re back online.',
  unknown: 'Kivo can’t tell whether that was saved. Check your connection, then try again.',
  failed: 'That couldn’t be saved. Try again.',
}

const saveRefused = (problem: keyof typeof SAVE_TEXT, message = SAVE_TEXT[problem]): BuiltinSaved => ({
  ok: false,
  problem,
  message,
})
export const SAVE_INVALID = saveRefused('invalid')
export const SAVE_FAILED = saveRefused('failed')
export const TEST_FAILED: BuiltinTested = { ok: false, message: 'The test didn’t send. Try again in a minute.' }

export function createEmailAutomations({ request, practiceId, epochGuard, cache, sendTest }: EmailAutomationsDeps) {
  // Null both when this practice has no kept list and when the kept one has no template for the
  // key.
  const knownTemplate = (practice: string, key: BuiltinKey) =>
    cache.get(practice)?.value.find((one) => one.key === key)?.template ?? null

  async function list(): Promise<BuiltinsAnswer> {
    const practice = await practiceId()
    // Made before the request and bound to the practice that asked, so a list that arrives after a
    // switch isn't filed under the next practice.
    const keep = cache.keeper(practice)
    const { status, data } = await request(AUTOMATIONS)
    if (status === 0) {
      const kept = cache.get(practice)
      return { state: 'offline', builtins: kept?.value ?? null, fetchedAt: kept?.fetchedAt ?? null }
    }
    if (status === 403) return { state: 'forbidden' }
    if (status === 404) return { state: 'not_set_up' }
    const rows = recordOf(data).builtins
    // An answer that succeeded but holds no array is an error too; reading it as an empty list
    // would overwrite the good copy.
    if (status >= 400 || !Array.isArray(rows)) return { state: 'error' }
    const found = await request('/email/templates')
    // When the templates can't be read, each automation keeps the template it was last known to
    // have, and the list still counts as ok.
    const templateOf = (key: BuiltinKey) =>
      found.outcome === 'done' ? templateFor(key, recordOf(found.data).templates) : knownTemplate(practice, key)
    const builtins = builtinsOf(rows).map((builtin) => ({ ...builtin, template: templateOf(builtin.key) }))
    keep(builtins)
    return { state: 'ok', builtins }
  }

  /** What an unanswered change came to, as far as the service can be read. */
  async function settled({ key, enabled, ...settings }: BuiltinChange): Promise<BuiltinSaved> {
    const now = await list()
    // This is false when the list failed and undefined when the key isn't in it; neither tells
    // what became of the change.
    const builtin = now.state === 'ok' && now.builtins.find((one) => one.key === key)
    if (!builtin) return saveRefused('unknown')
    // An omitted `enabled` is compared with the current value itself and so always fits. With
    // enabled: false sent and the service still showing on: true, the change counts as failed.
    const isSaved = builtin.on === (enabled ?? builtin.on) && holds(builtin.settings, settings)
    return isSaved ? { ok: true, builtin } : SAVE_FAILED
  }

  async function save(change: BuiltinChange): Promise<BuiltinSaved> {
    const isCurrent = epochGuard()
    const practice = await practiceId()
    const keep = cache.keeper(practice)
    // Setting the same values twice does no harm, so a lost answer is simply asked for again, unless the answer would
    // now come from another practice.
    const put = () => request(AUTOMATIONS, { method: 'PUT', body: change })
    const first = await put()
    const isLost = first.status === 0 && first.outcome === 'unknown'
    const answer = isLost && isCurrent() ? await put() : first
    const { status, data } = answer
    // If the repeat couldn't be sent, the first try may still have arrived, so this is 'unknown'
    // and not 'offline'.
    if (answer.outcome === 'notSent') return saveRefused(isLost ? 'unknown' : 'offline')
    // After a switch the list would be that of another practice and prove nothing, so no lookup is
    // made.
    if (answer.outcome === 'unknown') return isCurrent() ? settled(change) : saveRefused('unknown')
    if (status === 403) return saveRefused('forbidden')
    if (status === 404) return saveRefused('not_set_up')
    if ([400, 402, 409, 422].includes(status)) {
      return saveRefused('invalid', safeServerText(errorMessageIn(data)) ?? SAVE_TEXT.invalid)
    }
    const saved = status < 400 ? builtinOf(recordOf(data).builtin) : null
    // A null result ends here as well, since its missing key never equals the one asked for.
    if (saved?.key !== change.key) return SAVE_FAILED
    // The answer names no template.
    const builtin = { ...saved, template: knownTemplate(practice, saved.key) }
    const known = cache.get(practice)?.value
    // Replaces one entry in the kept list. Without a kept list nothing is stored, because a single
    // automation would later pass for the whole list.
    if (known) keep(known.map((one) => (one.key === saved.key ? builtin : one)))
    return { ok: true, builtin }
  }

  async function test(key: BuiltinKey): Promise<BuiltinTested> {
    const isCurrent = epochGuard()
    // Awaited only because it rejects when nobody is signed in; the practice itself isn't needed.
    await practiceId()
    const answer = await request('/email/templates')
    if (answer.status === 0) return { ok: false, message: 'You’re offline. Send the test when you’re back online.' }
    // Once the session has changed, the templates just read may belong to the earlier practice, so
    // none of them is sent.
    if (answer.outcome !== 'done' || !isCurrent()) return TEST_FAILED
    const template = templateFor(key, recordOf(answer.data).templates)
    return template ? sendTest(template.id) : { ok: false, message: 'This one has no email template to test yet.' }
  }

  return { list, save, test }
}
