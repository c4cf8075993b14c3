import { useRef, useState } from 'react'

import { dialerDefaultLine, loadCallFromLines } from '#renderer/calls/place/callFromLines.ts'
import { contactLineId } from '#renderer/calls/place/contactLineId.ts'
import { placeCall } from '#renderer/calls/place/placeCall.ts'
import { placeCallErrorText } from '#renderer/calls/place/placeCallResult.ts'
import { createStore, useStore } from '#renderer/data/kept/createStore.ts'
import { usePageEvent } from '#renderer/data/kept/pageEvents.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { emergencyCodeOf } from '#shared/clients/phone.ts'
import { useToast } from '#ui/useToast.ts'

import { dialerText } from './dialerText.ts'

/** Outlives the dialog and a lock. */
const chosenLine = createStore<string | null>(null)

/**
 * The two lists load apart: the emergency one comes within two seconds even when the service is silent, and serves every
 * call until the other is there.
 */
function useCallFromLines(lineIds: readonly string[], emergency: boolean, enabled: boolean) {
  const key = ['calls', 'callFrom', emergency, lineIds] as const
  return useLoad({ key, load: () => loadCallFromLines({ emergency }), enabled }).data ?? null
}

export function useDialer(lineIds: readonly string[], onCall: boolean) {
  const toast = useToast()
  const [requested, setRequested] = useState(false)
  const [number, setNumber] = useState('')
  /** The line that this opening came with, which says nothing about the next call. */
  const [suggested, setSuggested] = useState<string | null>(null)
  const [calling, setCalling] = useState(false)
  const [emergencyError, setEmergencyError] = useState<string | null>(null)
  const opened = useRef<object | null>(null)
  /** What the open dialer is dialling. */
  const dialling = useRef<object | null>(null)

  usePageEvent('kivo:open-dialer', (opening) => {
    if (onCall && !emergencyCodeOf(opening.number)) {
      setRequested(false)
      return toast.info('You’re on a call.')
    }
    // A cancelled dial can take seconds to end, and must neither hold up the next one nor close the dialer again.
    dialling.current = null
    setCalling(false)
    setNumber(dialerText(opening.number))
    setSuggested(opening.lineId)
    setRequested(true)
    opened.current = opening
    if (opening.lineId || !opening.number) return
    // Clients recognise the line last used with them, and call back whoever is on it.
    void contactLineId(opening.number, lineIds).then((id) => {
      if (opened.current === opening) setSuggested((current) => current ?? id)
    })
  })

  const code = emergencyCodeOf(number)
  const lines = useCallFromLines(lineIds, false, requested)
  const emergencyLines = useCallFromLines(lineIds, true, requested)
  const offered = code ? emergencyLines : (lines ?? emergencyLines)
  const chosen = useStore(chosenLine)
  const lineId = dialerDefaultLine(offered ?? [], suggested ?? chosen)?.id ?? null
  const canCall = lineId !== null && number.trim() !== ''

  async function call() {
    if (!canCall || dialling.current) return
    const own = {}
    dialling.current = own
    setCalling(true)
    setEmergencyError(null)
    const result = await placeCall(lineId, number)
    const isOpen = dialling.current === own
    if (isOpen) {
      dialling.current = null
      setCalling(false)
    }

    if (!result.ok && !result.shown) {
      if (!code) toast.error(placeCallErrorText(result))
      else if (result.started || !isOpen) toast.error(result.reason, { seconds: 15 })
      else setEmergencyError(result.reason)
    }
    if (isOpen && (result.ok || result.started)) {
      setRequested(false)
      setNumber('')
    }
  }

  return {
    requested,
    number,
    code,
    offered,
    lineId,
    canCall,
    calling,
    emergencyError,
    setNumber,
    chooseLine: (id: string) => {
      setSuggested(id)
      chosenLine.set(id)
    },
    call: () => void call(),
    close: () => {
      setRequested(false)
      setEmergencyError(null)
    },
  }
}

export type DialerState = ReturnType<typeof useDialer>
