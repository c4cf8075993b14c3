import './journeyCard.css'
import type { BookingPage } from '#renderer/automations/bookingPages.ts'
import type { JourneySettings } from '#shared/automations/clientJourney.ts'
import { ChevronRightIcon, PersonPlusIcon } from '#ui/icons/icons.ts'

import { journeySummary } from './journeyWords.ts'

interface JourneyCardProps {
  settings: JourneySettings | undefined
  /** Null while nobody knows them. */
  pages: readonly BookingPage[] | null
  error: string | null
  onOpen: () => void
}

export function JourneyCard({ settings, pages, error, onOpen }: JourneyCardProps) {
  const state = settings && (settings.enabled ? 'On' : 'Off')
  return (
    <div className="kivo-journey-card" data-off={state !== 'On'}>
      <button
        type="button"
        aria-label={`New client journey${state ? `, ${state.toLowerCase()}` : ''}. Open`}
        onClick={onOpen}
      />
      <PersonPlusIcon size={18} />
      <span>
        <strong>New client journey</strong>
        <small>{error ?? (settings && journeySummary(settings, pages))}</small>
      </span>
      {state}
      <ChevronRightIcon size={16} />
    </div>
  )
}
