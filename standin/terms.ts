import type { LegalDocument } from '#shared/account/legal.ts'

import type { Request } from './router.ts'

/** The part of the world that terms are kept in; `world.ts` itself checks them on every request. */
interface World {
  records: { memberships: { sub: string; role: string }[] }
  feature: <T>(name: string, first: () => T) => T
}

interface Terms {
  /** Version 1 was agreed to at sign-up. */
  versions: Record<LegalDocument, number>
  accepted: { sub: string; document: LegalDocument; version: number }[]
}

export const termsOf = (world: World) =>
  world.feature<Terms>('terms', () => ({ versions: { terms: 1, privacy: 1, baa: 1 }, accepted: [] }))

/** From now on, everyone it concerns has to accept these documents anew. */
export function publishTerms(world: World, documents: LegalDocument[]): void {
  for (const document of documents) termsOf(world).versions[document] += 1
}

/** What this person must accept. The BAA concerns only owners and admins. */
export function requiredTerms(world: World, sub: string): LegalDocument[] {
  const { versions, accepted } = termsOf(world)
  const answers = world.records.memberships.some((one) => one.sub === sub && one.role !== 'member')
  return (['terms', 'privacy', 'baa'] as const).filter((document) => {
    const version = versions[document]
    const agreed = accepted.some((one) => one.sub === sub && one.document === document && one.version === version)
    return version > 1 && !agreed && (document !== 'baa' || answers)
  })
}

const OPEN = [
  /^\/(legal|devices|auth|session|passkey|invites|onboarding)\b/,
  /^\/users\/me\/key-salt$/,
  /^\/lines\/[^/]+\/(call-identity|sip-credentials|emergency-dialled|calls\/(answer|hangup|voicemail))$/,
  /^\/practice\/emergency-dialled$/,
]

/** Sign-in, device keys, calls and reading one's own profile are exempt. */
export const termsHoldBack = ({ method, path }: Request): boolean =>
  !OPEN.some((open) => open.test(path)) && !(method === 'GET' && ['/me', '/settings/snapshot'].includes(path))
