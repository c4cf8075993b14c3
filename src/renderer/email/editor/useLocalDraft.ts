import { useEffect, useLayoutEffect, useState } from 'react'

import { createStore, useStore } from '#renderer/data/kept/createStore.ts'
import { sameSession } from '#renderer/data/kept/resets.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import { stableStringify } from '#shared/values/stableStringify.ts'
import { useBeforeLeaving } from '#ui/beforeLeaving.ts'

export const DRAFT_AUTOSAVE_MS = 5000

export interface LocalDraftOptions<Content> {
  draftKey: string
  /** What the service has. Read once. */
  saved: Content
  /** The version of that, also after later saves. */
  version: number
  /** What is typed, as it stands. */
  read: () => Content
  /** Of a stored draft, what can be edited on; null drops it. */
  accept: (stored: unknown) => Content | null
  onOffer?: () => void
}

export interface Offer<Content = unknown> {
  content: Content
  key: string
  version: number | null
  /** The service has had a newer version since the words were begun, which they would replace. */
  isBehind: boolean
}

/**
 * Keeps what is typed on this computer until the service has it. An earlier draft is offered first, and stays untouched
 * until the person has decided.
 */
function createLocalDraft<Content>(initial: LocalDraftOptions<Content>) {
  const offered = createStore<Offer<Content> | null>(null, { keep: true })
  /** The last attempt to store what is typed didn't work. */
  const failing = createStore(false, { keep: true })
  const inTurn = createInTurn()
  const isCurrent = sameSession()
  const started = stableStringify(initial.read())
  let options = initial
  let savedText = stableStringify(initial.saved)
  /** What the file holds under the key, as far as this editor knows. */
  let storedText: string | null = null
  /** The version that a draft began from, if it is edited on. It may be older than the service's. */
  let began: number | null = null
  let looked = false
  let dropped = false

  const drafts = () => window.kivo.emailDrafts

  async function look() {
    const { draftKey: key, accept } = options
    const draft = await drafts().load(key)
    looked = true
    if (!draft) return
    const content = accept(draft.spec)
    const text = content !== null && stableStringify(content)
    if (content !== null && text === stableStringify(options.read()) && text !== savedText) {
      // Stored by this page a moment ago, when the editor was last closed.
      storedText = text
    } else if (content !== null && text !== savedText) {
      const { version } = draft
      offered.set({ content, key, version, isBehind: version !== null && version < options.version })
      options.onOffer?.()
    } else {
      // A copy of the saved words would come back as unsaved changes after a colleague's next save.
      await drafts().clear(key)
    }
  }

  /** A failure is tried again at the next turn. */
  function keep(leaving: boolean): Promise<void> {
    return inTurn('draft', async () => {
      if (dropped || !isCurrent()) return
      if (!looked) await look()
      const content = options.read()
      const text = stableStringify(content)
      // Whoever writes on and leaves with the offer unanswered wants the newer words.
      if (offered.get() && !(leaving && text !== started)) return
      if (text === storedText || (text === savedText && storedText === null)) return
      if (text === savedText) await drafts().clear(options.draftKey)
      else await drafts().save(options.draftKey, content, began ?? options.version)
      storedText = text === savedText ? null : text
    }).then(
      () => failing.set(false),
      () => failing.set(true),
    )
  }

  const clear = (key: string) => void inTurn('draft', () => drafts().clear(key)).catch(() => {})

  /** Takes the offer away; the file keeps the draft if it is being edited on. */
  function decide(editOn: boolean) {
    const offer = offered.get()
    offered.set(null)
    if (!offer) return null
    if (editOn) began = offer.version
    if (editOn && offer.key === options.draftKey) storedText = stableStringify(offer.content)
    else clear(offer.key)
    return offer
  }

  return {
    offered,
    failing,
    configure: (next: LocalDraftOptions<Content>) => void (options = next),
    keep,
    decide,
    drop: () => {
      dropped = true
      clear(options.draftKey)
    },
    /** The service has this content now. Newer words are stored again at the next turn. */
    markSaved: (content: Content) => {
      const { draftKey } = options
      void inTurn('draft', async () => {
        savedText = stableStringify(content)
        began = null
        if (offered.get()) return
        await drafts().clear(draftKey)
        storedText = null
      }).catch(() => {})
    },
  }
}

export function useLocalDraft<Content>(options: LocalDraftOptions<Content>) {
  const [draft] = useState(() => createLocalDraft(options))
  useLayoutEffect(() => draft.configure(options))
  useEffect(() => {
    void draft.keep(false)
    const timer = setInterval(() => void draft.keep(false), DRAFT_AUTOSAVE_MS)
    return () => clearInterval(timer)
  }, [draft])
  useBeforeLeaving(() => draft.keep(true))
  return { ...draft, offer: useStore(draft.offered), isKept: !useStore(draft.failing) }
}
