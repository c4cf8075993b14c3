import { getActiveSession } from '#main/core/lateBound.ts'
import { practiceOrNull } from '#shared/account/session.ts'

import { tokenSub } from './sessionClaims.ts'

// Who is signed in right now. Each of these rejects when the session can't be read.

export async function requireSession(): Promise<{ token: string; practiceId: string }> {
  const session = await getActiveSession.run()
  if (!session?.token) throw new Error('No active session')
  return { token: session.token, practiceId: session.practiceId }
}

export const currentToken = async (): Promise<string | null> => (await getActiveSession.run())?.token || null

/** The signed-in person's id. */
export const currentSub = async (): Promise<string | null> => tokenSub(await currentToken())

/** Null also while the person has no practice yet. */
export async function currentPracticeId(): Promise<string | null> {
  const session = await getActiveSession.run()
  return session?.token ? practiceOrNull(session.practiceId) : null
}

export async function currentMember(): Promise<{ practiceId: string; sub: string; email: string } | null> {
  const session = await getActiveSession.run()
  const [practiceId, sub] = [practiceOrNull(session?.practiceId ?? null), tokenSub(session?.token)]
  return practiceId && sub ? { practiceId, sub, email: session?.userEmail ?? '' } : null
}
