/*
 * Joins the journey's saved settings, its booking pages and its inquiry forms with the practice's
 * sending facts into one sending state, which the card and the page share.
 */
import type { BookingPage } from '#renderer/automations/bookingPages.ts'
import { brokenJourney } from '#renderer/automations/brokenLinks.ts'
import { useInquiryForms } from '#renderer/automations/inquiryForms.ts'
import { sendingOf, type Sending } from '#renderer/practice/reminders/sending.ts'
import { useSendingFacts } from '#renderer/practice/reminders/useSendingFacts.ts'
import type { JourneySettings } from '#shared/automations/clientJourney.ts'

/** Whether new clients get an answer right now. */
export function useJourneySending(
  settings: JourneySettings | undefined,
  pages: readonly BookingPage[] | null,
): Sending {
  const facts = useSendingFacts()
  const inquiryForms = useInquiryForms()
  const message = {
    key: 'client_journey',
    on: settings?.enabled === true,
    channels: { email: true, sms: false },
  } as const
  // Until the settings load, it counts as off and nothing is reported broken.
  return sendingOf({ ...message, broken: settings && brokenJourney(settings, pages, inquiryForms) }, facts)
}
