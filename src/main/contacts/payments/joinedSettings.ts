// The settings of two contacts that become one.
import { channelPrefValueOf, joinedPref, languageAccessOf } from '#shared/clients/contactPayments.ts'
import { recordOf } from '#shared/values/read.ts'

/** Neither wish is lost: "no texts" and "no email" together leave secure messages. */
export function stricterPref(kept: unknown, dropped: unknown): unknown {
  const [own, other] = [channelPrefValueOf({ channel_pref: kept }), channelPrefValueOf({ channel_pref: dropped })]
  // With no wish of its own, the kept contact takes over the dropped one's whole record, not just
  // its value.
  if (own === 'none') return other === 'none' ? (kept ?? dropped) : dropped
  // The other fields stay those of the kept contact and only the value changes: `no_texts` with
  // `no_email` becomes `secure_only`.
  return { ...recordOf(kept), value: joinedPref([own, other]) }
}

export function joinedLanguage(kept: unknown, dropped: unknown): unknown {
  const [own, other] = [languageAccessOf({ language_access: kept }), languageAccessOf({ language_access: dropped })]
  if (!own || !other) return kept ?? dropped
  // Both opt-out fields come from the same contact, so the time never stands beside another
  // contact's member.
  const { notices_opt_out_at, notices_opt_out_by_sub } = own.notices_opt_out_at ? own : other
  return {
    preferred_language: own.preferred_language ?? other.preferred_language,
    needs_communication_aids: own.needs_communication_aids || other.needs_communication_aids,
    notices_opt_out_at,
    notices_opt_out_by_sub,
  }
}
