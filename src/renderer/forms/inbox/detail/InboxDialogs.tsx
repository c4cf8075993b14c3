/*
 * Two dialogs that act on inbox submissions: one exports them as a password-locked ZIP, the other
 * deletes them after a typed confirmation. Each wraps its work in useAction, which supplies the
 * busy or error state shown inside the dialog, so a failure is read where it happened. The ZIP
 * dialog calls the bridge itself and reports to its caller through onSaved. The delete dialog is
 * handed its work as remove and knows nothing of how rows are stored.
 */
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { FORMS_INBOX_SPINE_COPY as COPY } from '#renderer/forms/inbox/inboxCopy.ts'
import type { InboxItem } from '#renderer/forms/inbox/inboxItems.ts'
import { MAX_ZIP_PASSWORD, MIN_ZIP_PASSWORD, ZIP_FAILED, ZIP_PASSWORD_TOO_SHORT } from '#shared/forms/formsInbox.ts'
import { ConfirmDanger } from '#ui/dialogs/ConfirmDanger.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field } from '#ui/Field.tsx'
import { PasswordField } from '#ui/PasswordField.tsx'

interface ZipDialogProps {
  ids: string[]
  /**
   * Gets the number of files the ZIP had to leave out, 0 when it is complete. It is called before
   * onClose.
   */
  onSaved: (missing: number) => void
  onClose: () => void
}

export function ZipDialog({ ids, onSaved, onClose }: ZipDialogProps) {
  const [password, setPassword] = useState('')
  const zip = useAction(
    async () => {
      // Both length checks run before the bridge call, so a refused password never starts an
      // export. The limits themselves pass: exactly MIN_ZIP_PASSWORD or MAX_ZIP_PASSWORD
      // characters are accepted.
      if (password.length < MIN_ZIP_PASSWORD) return { ok: false, error: ZIP_PASSWORD_TOO_SHORT }
      // Cutting a pasted password short would lock the file with one that nobody knows.
      if (password.length > MAX_ZIP_PASSWORD) return { ok: false, error: `Use at most ${MAX_ZIP_PASSWORD} characters.` }
      const result = await window.kivo.formsInbox.exportZip(ids, password)
      // A canceled export comes back as not ok, but it is no failure. It yields undefined instead
      // of an error and returns before onSaved and onClose, so the dialog stays open with the
      // password still typed.
      if (!result.ok) return 'canceled' in result ? undefined : result
      onSaved(result.missing ?? 0)
      return onClose()
    },
    { failure: ZIP_FAILED, check: null, inline: true },
  )

  return (
    <Dialog
      title="Export encrypted ZIP"
      busy={zip.busy}
      action={{ label: 'Export', busyLabel: 'Making ZIP…', onClick: () => zip.run() }}
      onClose={onClose}
    >
      <div className="kivo-inbox-detail__zip">
        <p>
          The PDF, the answers and any uploaded files, in one ZIP locked with AES-256. Kivo doesn’t keep this password.
        </p>
        <Field label="Password">
          {(control) => (
            <PasswordField
              {...control}
              autoFocus
              autoComplete="new-password"
              status={zip.error ? 'error' : ''}
              aria-invalid={zip.error !== null}
              readOnly={zip.busy}
              value={password}
              onChange={(event) => setPassword(event.target.value)}
            />
          )}
        </Field>
        {zip.error ? (
          <small role="alert">{zip.error}</small>
        ) : (
          <small>At least {MIN_ZIP_PASSWORD} characters. Share it separately from the file.</small>
        )}
      </div>
    </Dialog>
  )
}

export function DeleteDialog({
  item,
  hasFiles,
  remove,
  onClose,
}: {
  item: InboxItem
  /** Their key goes with the submission. */
  hasFiles: boolean
  remove: () => Promise<unknown>
  onClose: () => void
}) {
  const removing = useAction(remove, { failure: COPY.failed, check: ['forms', 'inbox'], inline: true, onDone: onClose })
  // An item holds one row for a single submission and several for a packet run, so a run of three
  // asks "Delete these 3 forms from this computer?".
  const count = item.rows.length
  return (
    <ConfirmDanger
      open
      title={
        count > 1 ? `Delete these ${count} forms from this computer?` : 'Delete this submission from this computer?'
      }
      consequences={[
        'It’s removed from this computer’s inbox.',
        'Others it was sent to, and your other computers, keep their copy. Without any, its answers are gone for good.',
        hasFiles
          ? 'Export a ZIP first if you need a record with its files. A PDF only names them.'
          : 'Export a PDF first if you need a record.',
      ]}
      confirmText="DELETE"
      confirmLabel="Delete"
      error={removing.error}
      onConfirm={() => removing.attempt()}
      onCancel={onClose}
    />
  )
}
