import { useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { EmailTermsAnswer } from '#shared/email/emailSettings.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { newRunKey } from './newRunKey.ts'
import { savedSetup } from './savedSetup.ts'
import { setupApi } from './setupApi.ts'
import { SETUP_COPY as COPY, SETUP_ERROR_TEXT } from './setupCopy.ts'
import type { SavedSetup, SetupPrefill, SetupRequest, SetupStart } from './setupReducer.ts'
import { SetupRun } from './SetupRun.tsx'

export interface SetupWizardProps {
  /** Null: the run can't be resumed. */
  practiceId: string | null
  /** Where to start, for a practice that has its Kivo address. */
  request?: SetupRequest | null
  /** Only has the updated terms read and accepted. */
  termsOnly?: boolean
  /** The person left before the end. */
  onClose: () => void
  onDone: () => void
}

interface Loaded {
  terms: EmailTermsAnswer
  prefill: SetupPrefill | null
  saved: SavedSetup | null
}

/** The sentence to show when the set-up can't start. */
function startOf({ terms, prefill, saved }: Loaded, run: Pick<SetupStart, 'newKey' | 'request'>): SetupStart | string {
  if (!prefill) return COPY.loadError
  if (!prefill.full) return SETUP_ERROR_TEXT.forbidden
  if (terms.ok) return { prefill, terms: terms.terms, saved, ...run }
  return ['offline', 'forbidden', 'off'].includes(terms.code) ? SETUP_ERROR_TEXT[terms.code] : COPY.loadError
}

/** The window in which an owner or admin sets up the practice's e-mail. */
export function SetupWizard({ practiceId, request = null, termsOnly = false, onClose, onDone }: SetupWizardProps) {
  const [api] = useState(setupApi)
  const [runKey] = useState(newRunKey)
  const resumable = termsOnly ? null : practiceId
  const { data } = useLoad({
    key: ['emailSetup', runKey],
    load: async () => {
      const [terms, prefill] = await Promise.all([
        api.terms().catch(() => ({ ok: false, code: 'failed' }) as const),
        api.prefill().catch(() => null),
      ])
      return { terms, prefill, saved: resumable ? savedSetup.read(resumable) : null }
    },
  })
  const start = data && startOf(data, { newKey: runKey, request })

  if (start && typeof start !== 'string')
    return <SetupRun {...{ api, start, termsOnly, onClose, onDone }} practiceId={resumable} />
  return (
    <Dialog title={termsOnly ? COPY.termsWindow : COPY.window} centered closeOnOutsideClick={false} onClose={onClose}>
      {start ? (
        <>
          <ErrorLine>{start}</ErrorLine>
          <LinkButton onClick={onClose}>{COPY.cancel}</LinkButton>
        </>
      ) : (
        <p role="status">{COPY.loading}</p>
      )}
    </Dialog>
  )
}
