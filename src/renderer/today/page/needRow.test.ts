/*
 * Checks how the title, the number to contact and the detail of a callback row follow from the
 * number where the caller asked for a reply. The call itself comes from Maya's phone in each case.
 * Simple name lookups are built from a small table of owners, and the three functions of the row
 * are then read together.
 */
import { expect, test } from 'vitest'

import { tellApart } from '#renderer/data/clients/tellApart.ts'
import type { NeedYouRow } from '#renderer/today/needYou/needYouRow.ts'
import { eitherName } from '#shared/clients/phoneOwners.ts'

import { contactOf, detailFor, titleOf } from './NeedRow.tsx'
import type { RowContext } from './useRowNames.ts'

/**
 * WORK has no owner in the table below, and HOME belongs to both Omar and Maya.
 */
const [MAYA, WORK, OMAR, HOME] = ['+15035550150', '+15035550199', '+15035550151', '+15035550152']
const MAYAS_OTHER = '+15035550153'

// A number without an owner moves to the detail and the contact stays Maya's own phone. At Omar's
// number the title names both, and at the shared one Maya alone, since she is among its owners.
test.each([
  { askedAt: WORK, title: 'Maya', contact: MAYA, detail: 'Call (503) 555-0199 · Wants a call back' },
  { askedAt: OMAR, title: 'Omar or Maya', contact: OMAR, detail: 'Wants a call back' },
  { askedAt: HOME, title: 'Maya', contact: HOME, detail: 'Wants a call back' },
  { askedAt: MAYAS_OTHER, title: 'Maya · (503) 555-0153', contact: MAYAS_OTHER, detail: 'Wants a call back' },
  { askedAt: '', title: 'Maya', contact: MAYA, detail: 'maya@example.com · Wants an email back' },
])('who rang from Maya’s phone and asked for a reply at $askedAt is $title', ({ askedAt, title, contact, detail }) => {
  const owners = (phone: string) =>
    ({ [MAYA]: ['Maya'], [MAYAS_OTHER]: ['Maya'], [OMAR]: ['Omar'], [HOME]: ['Omar', 'Maya'] })[phone] ?? []
  const saved = (phone: string) => eitherName(owners(phone))
  // For her second number two phones carry the name Maya, so the title needs the number to tell
  // them apart.
  const named = tellApart({ [MAYA]: 'Maya', [askedAt]: saved(askedAt) })
  const person = (phone: string) => named(saved(phone), phone)
  const names = { owners, saved, person, reach: (phone: string) => phone, lineAmongSeveral: () => '' }
  const context = { names, now: 0 } as unknown as RowContext
  const callback = { calledFrom: MAYA, email: 'maya@example.com' }
  const row = { kind: 'callback', phone: askedAt, at: 0, missedCount: 0, callback } as unknown as NeedYouRow
  expect([titleOf(row, context), contactOf(row, context), detailFor(row, context)]).toEqual([title, contact, detail])
})
