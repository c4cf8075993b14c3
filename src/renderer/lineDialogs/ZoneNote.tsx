import { timezoneName } from '#shared/schedule/booking.ts'
import { Hint } from '#ui/Hint.tsx'

/** Beside hours that a line keeps of its own, in the line-only build. */
export const ZoneNote = ({ timezone }: { timezone: string | null | undefined }) => (
  <Hint>
    {timezone
      ? `Times are in ${timezoneName(timezone)}. Change it in Line Settings.`
      : 'This line has no time zone yet. Choose one in Line Settings.'}
  </Hint>
)
