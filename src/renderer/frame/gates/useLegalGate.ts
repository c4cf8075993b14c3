/*
 * Keeps the last known legal status and a person's wish to review, and derives from both what the
 * terms dialog shows. Each new status, whether loaded, announced or returned by accepting, passes
 * through apply. When that finds the last required document gone, it reloads the queries, tells
 * the pages and calls onAccepted.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'

import { tellPages, usePageEvent } from '#renderer/data/kept/pageEvents.ts'
import { queryClient } from '#renderer/data/reading/queryClient.ts'
import { useLiveRefresh } from '#renderer/data/reading/useLiveRefresh.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { LEGAL_DOCUMENTS, type LegalDocument, type LegalStatus } from '#shared/account/legal.ts'

import { LEGAL_COPY } from './legalCopy.ts'
import { legalDocsToShow, legalStatusStep } from './legalRules.ts'

/** Which documents wait for this person, and what can be done about them. */
export function useLegalGate(onAccepted: () => void) {
  const [status, setStatus] = useState<LegalStatus | null>(null)
  const [review, setReview] = useState<readonly LegalDocument[] | null>(null)
  const [agreed, setAgreed] = useState(false)
  // A ref, so that replies which overlap all read the latest value: the first to find nothing
  // required clears it, and a second one doesn't report the acceptance again.
  const pending = useRef(false)
  const { docs, voluntary } = legalDocsToShow(status, review)
  const shown = docs.length > 0

  function apply(next: LegalStatus | null) {
    const step = legalStatusStep(pending.current, next)
    pending.current = step.pending
    if (next) setStatus(next)
    if (!step.accepted) return
    // The legal hold is over, so reload what it held back.
    void queryClient.invalidateQueries()
    tellPages('kivo:terms-accepted', null)
    onAccepted()
  }

  function reload() {
    window.kivo.legal.status().then(apply, () => {
      // What was known stays.
    })
  }
  // Lets the effect below subscribe once and still call the reload of the latest render.
  const look = useEffectEvent(reload)

  useEffect(() => {
    look()
    return window.kivo.legal.onRequired(() => look())
  }, [])

  useLiveRefresh(reload, { pollMs: false }, shown)

  usePageEvent('kivo:legal-review', (asked) => {
    // Unknown names are dropped, and if none remain the review covers all documents.
    const known = asked.filter((document) => LEGAL_DOCUMENTS.includes(document))
    setReview(known.length > 0 ? known : LEGAL_DOCUMENTS)
    reload()
  })

  const accept = useAction(() => window.kivo.legal.accept([...docs]), {
    check: reload,
    inline: true,
    failure: LEGAL_COPY.acceptFailed,
    onDone: (next) => {
      // The tick goes before the new status is applied, so documents that come up later need a
      // fresh agreement.
      setAgreed(false)
      setReview(null)
      apply(next)
      tellPages('kivo:practice-todos-stale', null)
    },
  })

  const read = useAction(
    async (document: LegalDocument) => {
      const about = status?.current[document]
      if (document === 'baa') await window.kivo.legal.openBaa(about?.version || null)
      else if (about) await window.kivo.system.openExternal(about.url)
    },
    { check: null, inline: true, failure: LEGAL_COPY.openFailed, keyOf: (document) => document },
  )

  return {
    docs,
    voluntary,
    current: status?.current ?? {},
    agreed,
    setAgreed,
    busy: accept.busy,
    openingBaa: read.isBusy('baa'),
    error: accept.error ?? read.error,
    accept: () => {
      read.clear()
      accept.run()
    },
    // The dialog has room for one error, and that of accepting comes first; left in place, it
    // would hide a failure to open the document.
    read: (document: LegalDocument) => {
      accept.clear()
      read.run(document)
    },
    // Ends only the review. Required documents don't depend on it and stay up.
    postpone: () => setReview(null),
  }
}
