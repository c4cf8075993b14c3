/*
 * Fills the page once a practice is closed, with the dates of the request, a way to ask for the
 * export and a sign-out. Each date becomes a day label or an empty string, and an empty one drops
 * the words around it, so the sentences stay whole whatever is unknown. The export button
 * downloads nothing itself: it opens what `supportMail` makes from the practice's name.
 */
import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'

import './closedPractice.css'
import { supportMail } from '#renderer/frame/help/supportMail.ts'
import type { PartProps } from '#renderer/frame/shell/feature.ts'
import { EMERGENCY_COPY } from '#shared/calls/emergencyWording.ts'
import { formatDate, formatDay } from '#shared/time/day.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

/** A date without a time is that day in every zone. Empty for a missing or invalid date. */
const monthDay = (date: string | null): string =>
  date ? formatDay(date, 'monthDay') || formatDate(Date.parse(date), 'monthDay') : ''

export function ClosedPracticeScreen({ practiceName, request, onSignOut }: PartProps['ClosedPracticeScreen']) {
  const openLink = useOpenLink()
  // An empty label counts as missing, so an unreadable `closed_at` falls back to the day of the
  // request just as null does.
  const closed = monthDay(request.closed_at) || monthDay(request.requested_at)
  const released = monthDay(request.numbers_released_on)
  // Used twice: without it the heading loses its end date, and the sentence about deletion goes
  // too.
  const until = monthDay(request.export_until)
  return (
    <main className="kivo-closed-practice">
      <div className="kivo-closed-practice__content">
        <p className="kivo-closed-practice__name">{practiceName}</p>
        <h1 className="kivo-closed-practice__title">{practiceName || 'Your practice'} is closed</h1>
        <p>
          You closed the practice{closed && ` on ${closed}`}. Calls and texts have stopped
          {released && `, and your numbers are released on ${released}`}. Everything is still here to export.
        </p>
        <section className="kivo-closed-practice__export">
          <h2 className="kivo-closed-practice__export-title">
            {until ? `Export open until ${until}` : 'Export is open'}
          </h2>
          <p>
            One password-protected file with everything.
            {until && ` After ${until}, your practice data is deleted from Kivo.`}
          </p>
        </section>
        <div className="kivo-closed-practice__actions">
          <ActionButton look="filled" large onClick={() => openLink(supportMail(`Export for ${practiceName}`))}>
            Export my data
          </ActionButton>
          <LinkButton onClick={onSignOut}>Sign out</LinkButton>
        </div>
      </div>
      <p className="kivo-closed-practice__note" role="note">
        {EMERGENCY_COPY.noCallsHere.text}
      </p>
    </main>
  )
}
