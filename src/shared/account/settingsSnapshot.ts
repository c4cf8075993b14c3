/*
 * Turns the service's untyped settings answer into an object of fixed shape, section by section.
 * Each field is narrowed or checked on its own, so screens can rely on the types without testing
 * the raw values again.
 */
import { normalizeBrandColor } from '#shared/practice/brand.ts'
import { storedPoweredBy } from '#shared/practice/poweredBy.ts'
import { validTz } from '#shared/schedule/booking.ts'
import { recordOf, textOf, textOrNull } from '#shared/values/read.ts'

/** What the screens read of the service's settings snapshot. */
export function readSettingsSnapshot(value: unknown) {
  // The value and the section inside it both pass through recordOf, because the type of neither is
  // known here.
  const part = (name: string) => recordOf(recordOf(value)[name])
  const [user, practice, security, compliance] = [part('user'), part('practice'), part('security'), part('compliance')]
  // The two enabled flags need a literal true: 1, "true" or a missing value gives false.
  // baa_status comes from compliance, and from practice only when the first reads as null.
  return {
    user: {
      first_name: textOf(user.first_name),
      last_name: textOf(user.last_name),
      avatar_url: textOrNull(user.avatar_url),
      email: textOrNull(user.email),
    },
    practice: {
      role: textOrNull(practice.role),
      /** Null until one is chosen, or if this computer doesn't know the stored one. */
      timezone: validTz(practice.timezone) ? practice.timezone : null,
      practice_slug: textOrNull(practice.practice_slug),
      organization_name: textOf(practice.organization_name),
      organization_logo_url: textOrNull(practice.organization_logo_url),
      brand_color: normalizeBrandColor(practice.brand_color) ?? null,
      powered_by: storedPoweredBy(practice.powered_by),
    },
    security: { mfa_enabled: security.mfa_enabled === true, mfa_method: textOrNull(security.mfa_method) },
    compliance: {
      baa_status: textOrNull(compliance.baa_status) ?? textOrNull(practice.baa_status),
      signer_name: textOrNull(compliance.signer_name),
      accepted_at: textOrNull(compliance.accepted_at),
      baa_version: textOrNull(compliance.baa_version),
    },
    flags: { email_enabled: part('flags').email_enabled === true },
  }
}

/**
 * Inferred from the reader, so a field changed there changes this type too.
 */
export type SettingsSnapshot = ReturnType<typeof readSettingsSnapshot>
