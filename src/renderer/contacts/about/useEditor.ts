import { useState } from 'react'

/**
 * The state of a form that opens in place of its button. When it closes, the button takes the focus back. With a `kept` draft,
 * it is open from the start.
 */
export function useEditor<Draft>(kept: Draft | null = null) {
  const [draft, setDraft] = useState(kept)
  const [wasOpen, setWasOpen] = useState(false)
  return {
    draft,
    setDraft,
    /** For the button's `autoFocus`. */
    refocus: wasOpen,
    close: () => {
      setDraft(null)
      // Unless the person has moved on to another field while the save ran.
      const { activeElement: focused, body } = document
      setWasOpen(focused === body || !!focused?.closest('.kivo-about-block'))
    },
  }
}
