/*
 * Renders NextVisit with a partly visible calendar, first without a visit and then with one, and
 * checks that both warn about a colleague's line.
 */
import { cleanup, render } from '@testing-library/react'
import { expect, test } from 'vitest'

import { testContact } from '#renderer/contacts/testContacts.ts'

import { NextVisit } from './NextVisit.tsx'

test('whoever can’t see every line reads so, also beside a visit, which may be another client’s on that phone', () => {
  const start = Date.parse('2026-03-10T18:00:00Z')
  const visit = { id: 'v', phone: null, bookedFor: 'Lily Chen', email: null, start, live: true, clinician: null }
  for (const shown of [undefined, { ...visit, bookedAt: null, cancelledAt: null }]) {
    render(
      <NextVisit
        contact={testContact()}
        visit={shown}
        calendar="partly"
        hasNamesake={false}
        now={start - 1}
        zone="UTC"
      />,
    )
    // Stops before the words that differ, "one" and "others".
    expect(document.body.textContent).toContain('A colleague’s line may have')
    // Without this, the first render's text would still satisfy the second check.
    cleanup()
  }
})
