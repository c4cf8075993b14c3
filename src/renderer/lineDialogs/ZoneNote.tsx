import { timezoneName } from '#shared/schedule/booking.ts'
import { Hint } from '#ui/Hint.tsx'

/** Beside hours that a line keeps of its own, in the line-only build. */
export const ZoneNote = ({ zone }: { zone: string | null }) =>
  zone && <Hint>{`Times are in ${timezoneName(zone)}. Change it in Line Settings.`}</Hint>
