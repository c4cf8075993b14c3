import type { AppState } from '#renderer/frame/appState.ts'
import type { SessionContext } from '#shared/account/session.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import type { KnownLine } from '#shared/lines/lines.ts'
import { isAdmin } from '#shared/team/roles.ts'
import { recordOf } from '#shared/values/read.ts'

import type { StartCalls } from './startCalls.ts'

/** The service names neither products nor agreements in the list that this comes from. */
export interface PracticeEntry {
  id: string
  name: string
  role: string
}

export type KeyRecovery = Awaited<ReturnType<KivoBridge['lineKeys']['recoveryState']>>

/** A state with all that its screen needs to know. */
export type StartScreen =
  | { state: 'practice_selection'; practices: PracticeEntry[] }
  | { state: 'link_approval'; why: 'other_account' | null; recoveryRequired: boolean }
  | { state: 'keys_recovery'; recovery: KeyRecovery }
  /**
   * `lines`: as this computer keeps them, so that the first page doesn't wait for them. `keysShut`: the person went on
   * without the keys that a forgotten password left shut.
   */
  | { state: 'ready'; lines?: KnownLine[]; keysShut?: boolean }
  | { state: Exclude<AppState, 'practice_selection' | 'link_approval' | 'keys_recovery' | 'ready'> }

export interface Started {
  session: SessionContext | null
  /** Nobody is signed in, yet this computer keeps ringing for its practice's lines. */
  ringOnly: boolean
  screen: StartScreen
}

const orElse = <T>(asked: Promise<T>, otherwise: T): Promise<T> => asked.catch(() => otherwise)

export async function decideStart(ask: StartCalls): Promise<Started> {
  let session: SessionContext | null = null
  try {
    session = await ask.getSession()
    if (!session) return await decideSignedOut(ask)
    // Without open keys the first-number wizard could neither search for a number nor give the new line a key.
    if (!(await ask.isUnlocked())) return { session, ringOnly: false, screen: { state: 'unlock_required' } }
    // The service's answer also says whether this computer must be approved.
    await ask.hasLines()
    return { session, ringOnly: false, screen: await decideOpened(ask, session) }
  } catch (error) {
    return { session, ringOnly: false, screen: { state: failedState(error) } }
  }
}

async function decideSignedOut(ask: StartCalls): Promise<Started> {
  const [ringOnly, renewal] = await Promise.all([
    orElse(ask.ringOnlyAvailable(), false),
    orElse(ask.renewalAvailable(), null),
  ])
  const state = renewal?.available === true ? 'renew_required' : 'auth_required'
  return { session: null, ringOnly: ringOnly === true, screen: { state } }
}

/** A check that failed says nothing about who is signed in, so it never ends at the signed-out page. */
export const failedState = (error: unknown): 'device_key_error' | 'session_error' =>
  String(error).includes('device_key_registration_failed') ? 'device_key_error' : 'session_error'

/** What follows once the keys are open. Rejects when only the service could have told. */
export async function decideOpened(ask: StartCalls, session: SessionContext): Promise<StartScreen> {
  if (!ask.practiceScope && !(await hasAnyLine(ask))) {
    const mayOrder = !session.practice_role || isAdmin(session)
    return { state: mayOrder && !(await wizardDone(ask, session)) ? 'onboarding' : 'ready' }
  }

  const approval = await orElse(ask.approvalStatus(), null)
  const practices = approval?.practiceRequired ? await practiceSelection(ask) : null
  if (practices) return practices
  if (approval?.required) {
    if (approval.reason !== 'invited')
      return { state: 'link_approval', why: approval.why, recoveryRequired: approval.recoveryRequired === true }
    void ask.requestInBackground().catch(() => {})
    return { state: 'ready' }
  }
  const [recovery, lines] = await Promise.all([orElse(ask.recoveryState(), null), orElse(ask.storedLines(), [])])
  return recovery?.needed ? { state: 'keys_recovery', recovery } : { state: 'ready', lines }
}

/** Nothing while the person's practices aren't known. */
export async function practiceSelection(ask: StartCalls): Promise<StartScreen | null> {
  const memberships = await orElse(ask.memberships(), [])
  if (memberships.length === 0) return null
  const practices = memberships.map(({ practice_id: id, name, role }) => ({ id, name, role: role ?? '' }))
  return { state: 'practice_selection', practices }
}

/** Only a successful response proves that there are no lines. */
async function hasAnyLine(ask: StartCalls): Promise<boolean> {
  if (await ask.hasLines()) return true
  if ((await orElse(ask.storedLines(), [])).length > 0) return true
  return (await ask.refreshLines()).length > 0
}

async function wizardDone(ask: StartCalls, { practice_id, user_email }: SessionContext): Promise<boolean> {
  const settings = await orElse(ask.localSettings(practice_id, user_email), null)
  return !!recordOf(recordOf(settings?.tours).onboarding_wizard).completed_at
}
