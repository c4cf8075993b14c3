/**
 * Fixed wording for the schedule, plus one function that picks the text of the empty state.
 * BookingSettings takes its page title and its retry label from SCHEDULE_COPY.
 */
export const SCHEDULE_COPY = {
  partialError: 'Some appointments couldn’t load. Check your connection and try again.',
  waitlistError: 'The waitlist couldn’t load. Check your connection and try again.',
  again: 'Try again',
  settings: 'Booking settings',
  messageDay: 'Message everyone booked',
}

export const SCHEDULE_SPINE_COPY = {
  loading: 'Loading your schedule…',
  errorTitle: 'Your schedule didn’t load',
  errorText: 'Check your connection and try again. Nothing that is booked has changed.',
  book: 'Book a visit',
  openNote: 'From your booking hours, less what’s booked.',
  cancelFlag: 'That only stopped their texts. The visit is still booked, so ask what they meant.',
}

/**
 * The line count is tested before canManage, so an admin who is on no line reads about the missing
 * line, not about setting up booking. With one line or more, canManage decides between the two
 * other texts.
 */
export function scheduleEmptyCopy(lineCount: number, canManage: boolean): { title: string; text: string } {
  const title = 'No booking calendar yet'
  if (lineCount === 0) return { title, text: 'Each calendar belongs to a phone line, and you aren’t on a line yet.' }
  return canManage
    ? { title, text: 'Set up booking for a line, and clients, callers and your team can book its open times.' }
    : { title, text: 'An admin can set up booking for a line. Its visits then show here.' }
}
