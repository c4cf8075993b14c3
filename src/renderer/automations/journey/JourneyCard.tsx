/*
 * Shows the client journey as one card that opens its page, with its sending word and a single
 * line below the title. An error takes that line first, then whatever keeps the journey from
 * sending, then the summary of its settings.
 */
import './journeyCard.css'
import type { BookingPage } from '#renderer/automations/bookingPages.ts'
import type { JourneySettings } from '#shared/automations/clientJourney.ts'
import { ChevronRightIcon, PersonPlusIcon } from '#ui/icons/icons.ts'

import { journeySummary } from './journeyWords.ts'
import { useJourneySending } from './useJourneySending.ts'

interface JourneyCardProps {
  settings: JourneySettings | undefined
  /** Null while nobody knows them. */
  pages: readonly BookingPage[] | null
  error: string | null
  onOpen: () => void
}

export function JourneyCard({ settings, pages, error, onOpen }: JourneyCardProps) {
  const sending = useJourneySending(settings, pages)
  // Undefined until the settings are there, so neither the card nor its spoken label claims a
  // state too early.
  const state = settings && sending.word
  return (
    <div className="kivo-journey-card" data-off={!settings?.enabled}>
      <button
        type="button"
        aria-label={`New client journey${state ? `, ${state.toLowerCase()}` : ''}. Open`}
        onClick={onOpen}
      />
      <PersonPlusIcon size={18} />
      <span>
        <strong>New client journey</strong>
        <small>{error ?? sending.missing?.text ?? (settings && journeySummary(settings, pages))}</small>
      </span>
      {state}
      <ChevronRightIcon size={16} />
    </div>
  )
}
