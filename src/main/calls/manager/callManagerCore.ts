import { warnOf } from '#main/core/logEvent.ts'
import { isRunning, type ActiveCall } from '#shared/calls/calls.ts'

import { isKnownNumber } from './callRules.ts'
import { createCurrentCall, type CurrentCallDeps } from './currentCall.ts'
import { createIncomingCalls, type IncomingCallsDeps } from './incomingCalls.ts'
import { createOutboundCalls, type OutboundCallsDeps } from './outboundCalls.ts'

export interface CallManagerDeps extends CurrentCallDeps, IncomingCallsDeps, OutboundCallsDeps {
  contactName: (number: string) => Promise<string | null>
}

/** The one authority on this computer's call. It carries no audio: the page dials, answers and reports back. */
export function createCallManager(deps: CallManagerDeps) {
  const { card, locked } = deps
  const current = createCurrentCall(deps)

  function showContactName(call: ActiveCall): void {
    const number = call.remoteNumber
    if (!isKnownNumber(number) || locked()) return
    deps
      .contactName(number)
      .then((name) => {
        const stillThem = current.tracked()?.call === call && call.remoteNumber === number
        if (name?.trim() && stillThem && !locked()) card.updateParty({ name })
      })
      .catch(warnOf(deps.warn, 'call_contact_name_failed', { call_id: call.id }))
  }

  /** The card floats above the lock screen, so a lock takes the name off it, and an unlock puts it back. */
  function updatePrivacy(): void {
    const call = current.tracked()?.call ?? null
    if (!isRunning(call)) return
    card.updateParty({ locked: locked() })
    showContactName(call)
  }

  return {
    updatePrivacy,
    ...current.operations,
    ...createIncomingCalls(current, showContactName, deps),
    ...createOutboundCalls(current, showContactName, deps),
  }
}

export type CallManager = ReturnType<typeof createCallManager>
