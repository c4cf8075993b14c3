/*
 * Holds the state of handing over a leaver's addresses and works out which step the dialog shows.
 * The step is derived on each render from the loaded addresses and the last explicit move, so a
 * reload alone can advance it. Naming successors starts the waiting, polling watches for
 * completion, and a removal either succeeds or sends the dialog back a step.
 */
import { useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { TeamMember } from '#shared/team/team.ts'
import { usePolling } from '#ui/usePolling.ts'

import {
  handoverDone,
  picksFor,
  REMOVE_TIMING,
  stepAfterRefusal,
  successorCandidates,
  type Picks,
  type RemoveStep,
} from './handover.ts'

const OFFLINE = 'Connect to the internet to remove someone'
const WORDS = { codes: { NOT_SENT: OFFLINE }, check: ['practice'], inline: true } as const

export type Handover = ReturnType<typeof useHandover>

/** The steps from the leaver's addresses to the removal. The service decides each; this follows its answers. */
export function useHandover(
  leaver: TeamMember,
  members: readonly TeamMember[],
  takeOver: () => Promise<void>,
  onDone: () => void,
) {
  const { user_id: userId } = leaver
  const load = useLoad({
    key: ['practice', 'personalAddresses', userId],
    load: async () => {
      const answer = await window.kivo.team.personalAddresses(userId)
      // The state becomes the error's message, which currentStep compares with 'offline' to tell a
      // lost connection from other failures.
      if (answer.state !== 'ok') throw new Error(answer.state)
      return answer.addresses
    },
  })
  // Null until a choice or an answer leads somewhere else than the addresses do.
  const [chosenStep, setStep] = useState<{ step: RemoveStep; since: number } | null>(null)
  const [chosen, setChosen] = useState<Picks>({})
  const go = (step: RemoveStep) => setStep({ step, since: Date.now() })

  const addresses = load.data ?? []
  const candidates = successorCandidates(members, leaver)
  const picks = picksFor(addresses, candidates, chosen)
  const waiting = chosenStep?.step === 'handover' || chosenStep?.step === 'no_reader_online'

  function currentStep(): RemoveStep {
    if (!load.data) return !load.failed ? 'loading' : load.error?.message === 'offline' ? 'offline' : 'error'
    const isDone = handoverDone(load.data)
    if (!chosenStep) return isDone ? 'confirm' : 'successors'
    // The service wants a successor for an address that it doesn't list.
    if (chosenStep.step === 'successors' && load.data.length === 0) return 'error'
    // Only a waiting step gives way to the confirmation once all is done. Someone who went back to
    // 'successors' to change a finished handover stays there.
    return waiting && isDone ? 'confirm' : chosenStep.step
  }
  const step = currentStep()

  usePolling(
    async () => {
      await load.reload()
      // The time is checked only at a poll, after its reload, so the change can come somewhat
      // later than waitMs. If that same reload completed the handover, currentStep still shows the
      // confirmation.
      if (chosenStep?.step === 'handover' && Date.now() - chosenStep.since >= REMOVE_TIMING.waitMs)
        go('no_reader_online')
    },
    REMOVE_TIMING.pollMs,
    waiting && step !== 'confirm',
  )

  const name = useAction(
    () =>
      window.kivo.team.nameSuccessors(
        userId,
        addresses.map(({ sender_id }) => ({ sender_id, successor_sub: picks[sender_id] ?? '' })),
      ),
    {
      ...WORDS,
      onDone: (answer) => {
        // The answer replaces the loaded addresses before the waiting starts, so successors who
        // are already complete lead straight on to the confirmation.
        load.set(answer)
        go('handover')
      },
    },
  )

  /** Resolves false when the service first wants another step, to which the dialog then goes. */
  async function remove(completeWithoutHandover: boolean): Promise<boolean> {
    // Tasks pass on first. If this rejects, the removal call is never made and the person stays a
    // member.
    await takeOver()
    const answer = await window.kivo.team.removeMember(userId, { completeWithoutHandover })
    if (answer.ok) return true
    // NOT_SENT is the code that WORDS maps to the offline sentence. Throwing leaves the step as it
    // is, so the same button can be tried again.
    if (answer.code === 'offline') throw new Error('NOT_SENT')
    // The reload must precede the move: with the old list still marked complete, 'handover' would
    // turn into the confirmation again at once.
    await load.reload()
    go(stepAfterRefusal(answer.code))
    return false
  }

  // A false result means that the dialog has moved to another step, so it must not be reported as
  // done.
  const removeNow = useAction(() => remove(true), { ...WORDS, onDone: (isRemoved) => isRemoved && onDone() })

  return {
    step,
    addresses,
    candidates,
    picks,
    isReady: addresses.length > 0 && addresses.every(({ sender_id }) => picks[sender_id] !== undefined),
    pick: (senderId: string, successor: string) => setChosen((now) => ({ ...now, [senderId]: successor })),
    go,
    reload: () => void load.reload(),
    nameSuccessors: () => name.run(),
    remove,
    removeNow: () => removeNow.run(),
    busy: name.busy || removeNow.busy,
    error: name.error ?? removeNow.error,
    words: WORDS,
  }
}
