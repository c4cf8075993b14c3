const LONGEST_MESSAGE = 199

/** The server's own message, if it is short enough to have been written for people. */
export const shortMessage = (message: string | null | undefined): string | null =>
  message && message.length <= LONGEST_MESSAGE ? message : null

/** For a failure whose code has no sentence of its own. */
export function failureSentence(status: number, message?: string | null): string {
  if (status === 0) return 'Kivo couldn’t reach the server. Try again.'
  return shortMessage(message) ?? 'That didn’t work. Try again.'
}
