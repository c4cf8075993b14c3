import './journeyCard.css'
import type { JourneySettings } from '#shared/automations/clientJourney.ts'
import { ChevronRightIcon, PersonPlusIcon } from '#ui/icons/icons.ts'

import { journeySummary } from './journeyWords.ts'

interface JourneyCardProps {
  settings: JourneySettings | undefined
  bookingName: string | null
  error: string | null
  onOpen: () => void
}

export function JourneyCard({ settings, bookingName, error, onOpen }: JourneyCardProps) {
  const on = settings?.enabled === true
  return (
    <div className="kivo-journey-card" data-off={!on}>
      <button type="button" aria-label={`New client journey, ${on ? 'on' : 'off'}. Open`} onClick={onOpen} />
      <PersonPlusIcon size={18} />
      <span>
        <strong>New client journey</strong>
        <small>{error ?? (settings && journeySummary(settings, bookingName))}</small>
      </span>
      {on ? 'On' : 'Off'}
      <ChevronRightIcon size={16} />
    </div>
  )
}
