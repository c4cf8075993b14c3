import { useSyncExternalStore } from 'react'

import { e911Addresses } from '#renderer/calls/emergency/e911Addresses.ts'
import { emergencyCallLine } from '#renderer/calls/emergency/placeEmergencyCall.ts'
import { useStore } from '#renderer/data/kept/createStore.ts'
import { storedValue } from '#renderer/data/kept/storedValue.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { EMERGENCY_TEXT } from '#shared/calls/emergencyWording.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { CornerCard } from '#ui/dialogs/CornerCard.tsx'
import { EmergencyBanner } from '#ui/EmergencyBanner.tsx'
import { isTypingTarget } from '#ui/spine/isTypingTarget.ts'
import { useFocusBack } from '#ui/useFocusBack.ts'

import { askAgain, confirmHere, locationView, markAway, parseLocationState, shortAddress } from './locationState.ts'

const answers = storedValue('kivo.e911Location', parseLocationState, { outlivesSignOut: true })

/** The fingerprint of the network that this computer is on; null without one, or while it can't be read. */
const useNetwork = (): string | null =>
  useLoad({
    key: ['calls', 'network'],
    load: () => window.kivo.emergency.network(),
    live: { subscribe: (changed) => window.kivo.emergency.onNetworkChange(changed), pollMs: false },
  }).data ?? null

/** Asks once on each new network whether this computer is still at the address that 911 calls send. */
export function LocationCheck({ address }: { address: string | null }) {
  const network = useNetwork()
  const state = useStore(answers)
  if (!network || !address) return null
  const view = locationView(state, network)
  if (view === 'none') return null
  return view === 'banner' ? (
    <EmergencyBanner slot="locationUnconfirmed" onAction={() => answers.set(askAgain(state, network))} />
  ) : (
    <LocationPrompt
      isFirst={state.asked.length === 0}
      onHere={() => answers.set(confirmHere(state, network))}
      onAway={() => answers.set(markAway(state, network))}
    />
  )
}

/** Someone who is typing or dialling keeps the focus: their next space or Enter would confirm the location unread. */
function focusUnlessBusy(button: HTMLElement | null): void {
  const active = document.activeElement
  if (!isTypingTarget(active) && !active?.closest('[role="dialog"]')) button?.focus()
}

/** Of the line from which this computer would call 911, which may have an address of its own. Null if it can't call. */
function useSentAddress(): string | null {
  const { data: line } = useLoad({
    key: ['calls', 'emergencyLine'],
    load: async () => {
      await e911Addresses.refresh()
      return emergencyCallLine()
    },
    live: { signals: ['line'] },
  })
  const address = useSyncExternalStore(e911Addresses.subscribe, () => e911Addresses.forLine(line?.id ?? null))
  return line ? address : null
}

interface LocationPromptProps {
  /** On a computer that was never asked, no network has changed. */
  isFirst: boolean
  onHere: () => void
  onAway: () => void
}

function LocationPrompt({ isFirst, onHere, onAway }: LocationPromptProps) {
  useFocusBack()
  const address = useSentAddress()
  if (!address) return null
  const body = isFirst ? EMERGENCY_TEXT.firstConfirmBody : EMERGENCY_TEXT.confirmBody
  return (
    <CornerCard
      title={isFirst ? EMERGENCY_TEXT.firstConfirmTitle : EMERGENCY_TEXT.confirmTitle}
      text={body(shortAddress(address))}
      onEscape={onAway}
    >
      <ActionButton onClick={onAway}>{EMERGENCY_TEXT.confirmAway}</ActionButton>
      <ActionButton ref={focusUnlessBusy} look="filled" onClick={onHere}>
        {EMERGENCY_TEXT.confirmHere}
      </ActionButton>
    </CornerCard>
  )
}
