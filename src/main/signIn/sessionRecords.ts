/*
 * Turns loosely shaped answers into the typed practice and session records used elsewhere. Fields
 * are read through the shared readers, some of them under several names and in several places, so
 * a missing or oddly typed value leads to a fallback instead of an exception. Optional fields are
 * spread in only when they have a value, which leaves the property absent rather than undefined.
 */
import type { PracticeChoice, SessionContext } from '#shared/account/session.ts'
import { idOf, listOf, oneOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

const PRODUCT_CODES = ['kivo_inbox', 'kivo_pms', 'kivo_forms', 'kivo_line'] as const

/** Product codes come as a list or as the keys of a record. */
function parseProducts(input: unknown): string[] {
  // For a record only the names count, not the values under them.
  const codes = Array.isArray(input) ? input.map(String) : Object.keys(recordOf(input))
  // Unknown codes become an empty list, which `flatMap` removes; order and duplicates stay as
  // given.
  return codes.flatMap((code) => oneOf(PRODUCT_CODES, code) ?? [])
}

export function mapPractices(input: unknown): PracticeChoice[] {
  return listOf(input).flatMap((entry) => {
    const row = recordOf(entry)
    const id = idOf(row.practice_id ?? row.id)
    // An entry without a usable id is dropped, so the result can be shorter than the input.
    if (!id) return []
    const slug = textOrNull(row.slug) ?? textOrNull(row.practice_slug)
    return [
      {
        id,
        name: textOrNull(row.name) ?? textOf(row.practice_name),
        ...(slug ? { slug } : {}),
        role: textOf(row.role),
        products: parseProducts(row.products),
        baa_status: textOrNull(row.baa_status) ?? 'inactive',
      },
    ]
  })
}

/**
 * A display name wins. Without a first name the result is undefined even if there is a last name,
 * and `trim` removes the space left by a missing last name.
 */
export function personName(value: unknown): string | undefined {
  const user = recordOf(value)
  const first = textOrNull(user.first_name)
  return textOrNull(user.display_name) ?? (first ? `${first} ${textOf(user.last_name)}`.trim() : undefined)
}

/** The signed-in person and practice, from the broker's answer. */
export function contextFrom(
  answer: unknown,
  { claims, expiresAt }: { claims: Record<string, unknown> | null; expiresAt: number | null },
): SessionContext {
  const body = recordOf(answer)
  const practice = recordOf(body.practice)
  const user = recordOf(body.user)
  const firstText = (...values: unknown[]) => values.find((value) => typeof value === 'string')
  // The first of the three that is a list wins, even if it is empty.
  const roles = [practice.roles, body.practice_roles, body.roles].find(Array.isArray)?.map(String)
  const role = firstText(practice.role, body.practice_role, body.role) ?? roles?.[0]
  const slug = textOrNull(practice.practice_slug) ?? textOrNull(practice.slug) ?? textOrNull(body.practice_slug)
  const name = personName(user)
  // The practice's products are read only when the body has none at all. If no known code comes
  // out of either, the token's claims supply the list below.
  const products = parseProducts(body.products ?? practice.products)
  return {
    user_email: textOrNull(user.email) ?? textOf(body.user_email),
    ...(name ? { user_name: name } : {}),
    practice_id: idOf(practice.practice_id) ?? idOf(practice.id) ?? idOf(body.practice_id) ?? '',
    practice_name: textOf(practice.name),
    ...(slug ? { practice_slug: slug } : {}),
    ...(role === undefined ? {} : { practice_role: role }),
    ...(roles ? { practice_roles: roles } : {}),
    products: products.length > 0 ? products : parseProducts(claims?.products),
    baa_status: textOrNull(body.baa_status) ?? textOrNull(practice.baa_status) ?? 'inactive',
    session_expires_at: expiresAt,
  }
}
