/*
 * Gets the code that puts a form on one website and keeps its state for the panel. If the site
 * isn't known to be allowed, the form is first opened to it, and only then is the snippet asked
 * for. `onChanged` is called when that step really changed the form. Each call clears the earlier
 * code at once, and only the latest call may write its answer.
 */
import { useState } from 'react'

import { sameSession } from '#renderer/data/kept/resets.ts'
import { settle } from '#renderer/data/reading/failure.ts'
import { newestForm } from '#renderer/formBuilder/newestForm.ts'
import { hasOrigin, originForDomain } from '#renderer/formspec/edit/formSharing.ts'
import type { EmbedCode, FormRow } from '#shared/forms/forms.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import { mapNewest } from '#shared/values/newest.ts'
import { createLatest } from '#ui/createLatest.ts'

/**
 * One queue for the whole module, keyed by form. allowWebsite reads the list of origins and writes
 * it back whole, so two overlapping runs for one form could each drop the other's site.
 */
const inTurn = createInTurn()

/** Lets the website show the form. Resolves whether that changed anything. */
async function allowWebsite({ form_id }: FormRow, origin: string): Promise<boolean> {
  // Reads the form anew, because the one on screen may lack origins that were added since.
  const newest = await newestForm(form_id)
  const { embed_enabled, allowed_origins } = newest
  if (!embed_enabled) await window.kivo.forms.update(form_id, { embed_enabled: true })
  // The site was already on the list, so the only possible change is that embedding was just
  // turned on.
  if (hasOrigin(allowed_origins, origin)) return !embed_enabled
  const origins = mapNewest(newest, () => [...allowed_origins, origin])
  await window.kivo.forms.setOrigins(form_id, origins)
  return true
}

interface State {
  /** Null while it is being made, and after a failure. */
  code: EmbedCode | null
  error: string | null
}

/**
 * Both null means that the code is on its way. After a failure `error` is set, and after success
 * `code`.
 */
const MAKING: State = { code: null, error: null }

/** The code that shows the form on a website. Of overlapping requests, the last one's answer is shown. */
export function useEmbedCode(form: FormRow, onChanged: () => void) {
  const [state, setState] = useState(MAKING)
  // Starts empty if embedding is off, even when the form lists origins. That sends the first
  // request through allowWebsite, which turns embedding on.
  const [allowed, setAllowed] = useState(() => (form.embed_enabled ? form.allowed_origins : []))
  const [startRun] = useState(createLatest)

  async function getCode(domain: string, rotate = false): Promise<void> {
    const isLatest = startRun()
    // Taken before the first await, so it can tell later whether the session is still the one in
    // which the request began.
    const isCurrent = sameSession()
    const origin = originForDomain(domain)
    setState(MAKING)
    const made = await settle(
      async () => {
        if (!hasOrigin(allowed, origin)) {
          const changed = await inTurn(form.form_id, () => allowWebsite(form, origin))
          // Remembered after the write succeeded, so a failed one is tried again on the next call.
          // Later calls for this site skip straight to the snippet.
          setAllowed((origins) => [...origins, origin])
          if (changed && isCurrent()) onChanged()
        }
        return window.kivo.forms.embedSnippet(form.form_id, origin, rotate)
      },
      { failure: 'The code couldn’t be made. Try again.' },
    )
    // An overtaken request shows nothing, neither code nor error. What it allowed on the server
    // still stands.
    if (!isLatest()) return
    setState(made.failure ? { code: null, error: made.failure.text } : { code: made.result, error: null })
  }

  return { ...state, getCode }
}
