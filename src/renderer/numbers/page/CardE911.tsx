/*
 * Draws a line's 911 banner from the state that e911State derives, and opens an address dialog
 * over it on request. Both share one saving hook, so the busy flag, error and retry in the banner
 * belong to the save begun in the dialog.
 */
import { useState } from 'react'

import { E911Banner } from '#renderer/lines/emergency/E911Banner.tsx'
import { e911State } from '#renderer/lines/emergency/e911State.ts'
import { LineE911Modal } from '#renderer/lines/emergency/LineE911Modal.tsx'
import { useSaveE911Address } from '#renderer/lines/emergency/useSaveE911Address.ts'
import { showLineChange } from '#renderer/lines/useServerLines.ts'
import type { ServerLine } from '#shared/lines/lines.ts'

/** What is wrong with a line's 911 setup, and the way to mend it. Today's reminders lead here. */
export function CardE911({ line, admin }: { line: ServerLine; admin: boolean }) {
  const e911Address = useSaveE911Address(line, (saved) => showLineChange(line.id, saved))
  const [choosing, setChoosing] = useState(false)
  const state = e911State(line)
  if (!state) return null
  // Serves cancelling and saving alike. After a save it runs only when the promise fulfils, so a
  // rejected one leaves the dialog open.
  const close = () => setChoosing(false)
  return (
    <>
      <E911Banner
        state={state}
        admin={admin}
        busy={e911Address.busy}
        error={e911Address.error}
        onRetry={e911Address.retry}
        onChoose={() => setChoosing(true)}
      />
      {choosing && <LineE911Modal line={line} onCancel={close} onSave={(id) => e911Address.save(id).then(close)} />}
    </>
  )
}
