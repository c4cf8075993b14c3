import { practiceOrNull, type SessionContext } from '#shared/account/session.ts'
import { TEAM_ROLES } from '#shared/team/team.ts'
import { oneOf, recordOf, textOf } from '#shared/values/read.ts'

const BAA_STATUSES = ['active', 'pending', 'expired', 'suspended'] as const

export interface SessionData {
  practiceId: string | null
  practiceName: string | null
  practiceRole: string | null
  baaStatus: string | null
}

/** What the service says about the person. Fields that it left out are missing. */
export interface MeData {
  needsOnboarding?: unknown
  setupBlockers?: unknown[]
  mfaEnrolled?: unknown
}

export function toSessionData(session: SessionContext): SessionData {
  const practiceId = practiceOrNull(session.practice_id)
  return {
    practiceId,
    practiceName: practiceId && session.practice_name,
    practiceRole: session.practice_role ?? null,
    baaStatus: practiceId && session.baa_status,
  }
}

export function toMeData(answer: unknown): MeData {
  const { needs_onboarding: needsOnboarding, setup, account } = recordOf(answer)
  const { blockers } = recordOf(setup)
  const { mfa_enrolled: mfaEnrolled } = recordOf(account)
  return {
    ...(needsOnboarding !== undefined && { needsOnboarding }),
    ...(Array.isArray(blockers) && { setupBlockers: blockers }),
    ...(mfaEnrolled !== undefined && { mfaEnrolled }),
  }
}

const toRole = (role: string | null | undefined) => oneOf(TEAM_ROLES, textOf(role).toLowerCase()) ?? 'owner'
const toBaaStatus = (status: string | null | undefined) => oneOf(BAA_STATUSES, status) ?? 'none'

/** How far the person and their practice are through setting up. */
export function assembleUserState(session: SessionData | null, me: MeData | null) {
  const { practiceId, practiceName, practiceRole, baaStatus } = session ?? {}
  const role = toRole(practiceRole)
  return {
    hasAccount: session !== null,
    // Nobody gets a session without it.
    emailVerified: true,
    hasPractice: !!practiceId,
    practiceCount: practiceId ? 1 : 0,
    activePractice: practiceId
      ? { id: practiceId, name: practiceName ?? 'Practice', role, baaStatus: toBaaStatus(baaStatus) }
      : null,
    // Client data waits until the service says that two-step sign-in is on.
    hasMfa: me?.mfaEnrolled === true,
    isInvitedMember: role !== 'owner',
    setupBlockers: me?.setupBlockers ?? [],
  }
}
