/*
 * Asks for confirmation, erases Kivo's data on this computer and sees to it that the app restarts
 * afterwards. If the computer was also removed from the account, the restart is requested at once.
 * If that removal failed, the restart waits until the person has read the notice and the dialog
 * goes away.
 */
import { useEffect, useRef, useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { unsavedWork } from '#renderer/frame/start/unsavedWork.ts'
import { DangerDialog } from '#ui/dialogs/DangerDialog.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Fields } from '#ui/Field.tsx'

import { eraseThisComputer, type Erased } from './eraseThisComputer.ts'

const ERASE_NOT_REMOVED_TEXT =
  'Kivo data on this computer was erased, but this computer couldn’t be removed from your account. Remove it in Sign-in and devices on another device.'

export function EraseModal({ onClose }: { onClose: () => void }) {
  const [erased, setErased] = useState<Erased | null>(null)
  // Names the unsaved work that would be lost. The Erase button stays disabled while this loads,
  // so nobody confirms before the warning can appear.
  const losing = useLoad({ key: ['account', 'unsavedWork'], load: unsavedWork })
  // A ref and not state, because erase() has to read the current value after its await, when the
  // dialog may already be gone.
  const mounted = useRef(false)

  async function erase() {
    const result = await eraseThisComputer()
    // Waits only if removal is exactly false and the dialog is still there to say so. With the
    // dialog gone, no later cleanup would know the result, so the restart is asked for here.
    if (result.removedFromAccount !== false || !mounted.current) result.restart()
    setErased(result)
  }

  // However the last step goes away, the screens behind it show data that no longer exists.
  useEffect(() => {
    mounted.current = true
    // Runs on unmount and also when erased changes. On the change from null to a result, the old
    // closure holds null and restarts nothing, and the effect then sets mounted back to true. The
    // next cleanup holds the result and restarts.
    return () => {
      mounted.current = false
      erased?.restart()
    }
  }, [erased])

  if (erased) {
    return (
      <Dialog
        title="Erased"
        width={460}
        cancelLabel={null}
        action={{ label: 'OK', onClick: onClose }}
        onClose={onClose}
      >
        <Fields>
          {erased.removedFromAccount === false && <p role="alert">{ERASE_NOT_REMOVED_TEXT}</p>}
          <p>{erased.onCall ? 'Kivo restarts when your call ends.' : 'Kivo restarts with nobody signed in.'}</p>
        </Fields>
      </Dialog>
    )
  }
  return (
    <DangerDialog
      title="Erase Kivo data on this computer?"
      bullets={[
        'Messages, calls, contacts and keys saved on this computer are removed.',
        ...(losing.data ? [`Lost for good: ${losing.data}.`] : []),
        'You’re signed out here. Other computers and phones aren’t affected.',
        'Signing in again sets this computer up like a new one.',
      ]}
      keepLabel="Cancel"
      confirmLabel="Erase"
      busyLabel="Erasing…"
      disabled={losing.loading}
      run={erase}
      onClose={onClose}
    />
  )
}
