import { useToast } from '#ui/useToast.ts'

import type { Booked } from './bookingAttempt.ts'

const NOT_TEXTED = {
  failed: 'Booked, but the confirmation text didn’t go out. Let them know yourself.',
  unknown: 'Booked. Kivo can’t tell whether the confirmation text went out: look in Messages.',
}

export function useBookedToast(): (booked: Booked) => void {
  const toast = useToast()
  return ({ confirmation }) => {
    if (confirmation === 'failed' || confirmation === 'unknown') toast.warning(NOT_TEXTED[confirmation], { seconds: 8 })
    else toast.success('Booked.')
  }
}
