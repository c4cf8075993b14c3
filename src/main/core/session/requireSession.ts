/*
 * Reads the active session and narrows it to token and practice ID, counting an empty token as
 * signed out.
 */
import { getActiveSession } from '#main/core/lateBound.ts'

/** Rejects when nobody is signed in. */
export async function requireSession(): Promise<{ token: string; practiceId: string }> {
  const session = await getActiveSession.run()
  if (!session?.token) throw new Error('No active session')
  return { token: session.token, practiceId: session.practiceId }
}
