import { useEffect, useEffectEvent, useRef, useState } from 'react'

import { tellPages, usePageEvent } from '#renderer/data/pageEvents.ts'
import { queryClient } from '#renderer/data/queryClient.ts'
import { LEGAL_DOCUMENTS, type LegalDocument, type LegalStatus } from '#shared/legal.ts'
import { errText } from '#ui/errText.ts'

import { LEGAL_COPY } from './legalCopy.ts'
import { legalDocsToShow, legalStatusStep } from './legalRules.ts'

/** Which documents wait for this person, and what can be done about them. */
export function useLegalGate(onAccepted: () => void) {
  const [status, setStatus] = useState<LegalStatus | null>(null)
  const [review, setReview] = useState<readonly LegalDocument[] | null>(null)
  const [agreed, setAgreed] = useState(false)
  const [busy, setBusy] = useState(false)
  const [openingBaa, setOpeningBaa] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const pending = useRef(false)
  const { docs, voluntary } = legalDocsToShow(status, review)
  const shown = docs.length > 0

  function apply(next: LegalStatus | null) {
    const step = legalStatusStep(pending.current, next)
    pending.current = step.pending
    if (next) setStatus(next)
    if (!step.accepted) return
    // The service answers again; what it held back is loaded now.
    void queryClient.invalidateQueries()
    tellPages('kivo:terms-accepted', null)
    onAccepted()
  }

  function reload() {
    window.kivo.legal.status().then(apply, () => {
      // What was known stays.
    })
  }
  const look = useEffectEvent(reload)

  useEffect(() => {
    look()
    return window.kivo.legal.onRequired(() => look())
  }, [])

  useEffect(() => {
    if (!shown) return
    const onFocus = () => look()
    window.addEventListener('focus', onFocus)
    return () => window.removeEventListener('focus', onFocus)
  }, [shown])

  usePageEvent('kivo:legal-review', (asked) => {
    const known = asked.filter((document) => LEGAL_DOCUMENTS.includes(document))
    setReview(known.length > 0 ? known : LEGAL_DOCUMENTS)
    reload()
  })

  async function accept() {
    setBusy(true)
    setError(null)
    try {
      const next = await window.kivo.legal.accept([...docs])
      setAgreed(false)
      setReview(null)
      apply(next)
      tellPages('kivo:practice-todos-stale', null)
    } catch (failure) {
      setError(errText(failure, LEGAL_COPY.acceptFailed))
    } finally {
      setBusy(false)
    }
  }

  async function read(document: LegalDocument) {
    const about = status?.current[document]
    setError(null)
    if (document !== 'baa') {
      if (about) await window.kivo.system.openExternal(about.url).catch(() => setError(LEGAL_COPY.openFailed))
      return
    }
    setOpeningBaa(true)
    try {
      await window.kivo.legal.openBaa(about?.version || null)
    } catch (failure) {
      setError(errText(failure, LEGAL_COPY.openFailed))
    } finally {
      setOpeningBaa(false)
    }
  }

  return {
    docs,
    voluntary,
    current: status?.current ?? {},
    agreed,
    setAgreed,
    busy,
    openingBaa,
    error,
    accept: () => void accept(),
    read: (document: LegalDocument) => void read(document),
    postpone: () => setReview(null),
  }
}
