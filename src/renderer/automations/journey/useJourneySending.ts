import type { BookingPage } from '#renderer/automations/bookingPages.ts'
import { brokenPage } from '#renderer/automations/brokenLinks.ts'
import { sendingOf, type Sending } from '#renderer/practice/reminders/sending.ts'
import { useSendingFacts } from '#renderer/practice/reminders/useSendingFacts.ts'
import type { JourneySettings } from '#shared/automations/clientJourney.ts'

/** Whether new clients get an answer right now. */
export function useJourneySending(
  settings: JourneySettings | undefined,
  pages: readonly BookingPage[] | null,
): Sending {
  const facts = useSendingFacts()
  const channels = { email: true, sms: false }
  return sendingOf({ on: settings?.enabled === true, channels, broken: settings && brokenPage(settings, pages) }, facts)
}
