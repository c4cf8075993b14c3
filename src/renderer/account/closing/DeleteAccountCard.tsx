/*
 * Lets a person ask for their own account to be deleted, unless they own a practice, which has to
 * be closed first. The loaded deletion status decides between the two dialogs, with the session's
 * owner flag standing in until it arrives. The service has the last word: if it refuses the
 * request because of ownership, the delete dialog turns into the owner dialog. From there an owner
 * of the open practice is taken to the closing dialog in the Data and BAA section.
 */
import { useState, type ReactNode } from 'react'

import { settingsPath } from '#renderer/account/settings/settingsCatalogue.ts'
import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import type { DeletionRequest } from '#shared/account/account.ts'
import { firstName } from '#shared/values/words.ts'
import { ConfirmDanger } from '#ui/dialogs/ConfirmDanger.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Fields } from '#ui/Field.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { onDay } from './closingRules.ts'
import { openCloseOnArrival } from './openCloseOnArrival.ts'

export function DeleteAccountCard({
  session,
  owner,
  practiceName,
}: Pick<ShellProps, 'session' | 'owner' | 'practiceName'>) {
  const saved = useSaved()
  const [open, setOpen] = useState(false)
  const status = useLoad({ key: ['account', 'deletion'], load: () => window.kivo.account.deletionStatus() })
  // Before the status loads, both names are undefined. That differs from an empty owner_of list,
  // which says that the person owns nothing.
  const { request, owner_of: owned } = status.data ?? {}
  const close = () => setOpen(false)

  // Built once for its two uses: shown directly below, or handed to DeleteModal as its
  // replacement.
  const ownerModal = (
    <OwnerModal
      name={session.user_name ?? null}
      practiceName={owner ? practiceName : owned?.[0]?.name || practiceName}
      isOpenPractice={owner}
      onClose={close}
    />
  )
  const deleteModal = (
    <DeleteModal
      practiceName={practiceName}
      forOwner={ownerModal}
      onClose={close}
      onDone={(filed) => {
        // Stores the filed request locally so that the card shows it at once and drops the Delete
        // button.
        status.set({ request: filed, owner_of: [] })
        close()
        saved()
      }}
    />
  )

  // A loaded list outranks the owner flag. With owner false and one practice in owner_of, the
  // owner dialog opens; with owner true and an empty list, the delete dialog does. The flag counts
  // while the list is undefined.
  return (
    <SettingsSection>
      <SettingsRow
        label="Delete my account"
        description={
          request
            ? `Requested${onDay(request.requested_at)}. Kivo will contact you before anything is removed. Until then, you can keep signing in.`
            : `You leave ${practiceName} and can’t sign in again. The practice keeps its calls, texts and forms.`
        }
        control={
          !request && (
            <LinkButton tone="urgent" onClick={() => setOpen(true)}>
              Delete…
            </LinkButton>
          )
        }
      />
      {open && ((owned ? owned.length > 0 : owner) ? ownerModal : deleteModal)}
    </SettingsSection>
  )
}

interface DeleteModalProps {
  practiceName: string
  /** Shown instead once the service says that the person owns a practice. */
  forOwner: ReactNode
  onClose: () => void
  /**
   * Receives the request as the service filed it.
   */
  onDone: (request: DeletionRequest) => void
}

function DeleteModal({ practiceName, forOwner, onClose, onDone }: DeleteModalProps) {
  const send = useAction(() => window.kivo.account.requestDeletion(), { check: ['account'], inline: true, onDone })
  // Covers ownership that the card didn't know about when it chose this dialog, for instance
  // because the status hadn't loaded. It has to stay below the hook, which must run on each
  // render.
  if (send.failure?.code === 'OWNER_MUST_CLOSE_PRACTICE') return forOwner
  return (
    <ConfirmDanger
      open
      title="Delete your account?"
      consequences={[
        `You leave ${practiceName} and are signed out on every device.`,
        'Your sign-in and two-step setup are removed.',
        'Calls, texts and forms stay with the practice. Your name stays on things you did.',
        'Sign-in and audit history are kept for 6 years, as the law requires. It holds no client details.',
      ]}
      confirmText="DELETE"
      confirmLabel="Delete my account"
      busyLabel="Sending…"
      hint="This sends your request to Kivo. Kivo confirms with you before your account is removed."
      error={send.error}
      onConfirm={() => send.attempt()}
      onCancel={onClose}
    />
  )
}

interface OwnerModalProps {
  /**
   * May be null; the sentence then starts with "You" instead of the first name.
   */
  name: string | null
  practiceName: string
  /**
   * True offers the way to the closing dialog. False leaves a single OK button and a hint to
   * switch practices, because the closing card acts on the practice that is open.
   */
  isOpenPractice: boolean
  onClose: () => void
}

function OwnerModal({ name, practiceName, isOpenPractice, onClose }: OwnerModalProps) {
  const first = firstName(name)
  function goToClosing() {
    // Set before navigating, because the closing card reads the flag in its first render and would
    // miss a later change.
    openCloseOnArrival.set(true)
    navigateTo(settingsPath('data'))
  }
  return (
    <Dialog
      title={`Close ${practiceName} first`}
      cancelLabel={isOpenPractice ? 'Not now' : null}
      action={
        isOpenPractice ? { label: 'Close the practice…', onClick: goToClosing } : { label: 'OK', onClick: onClose }
      }
      onClose={onClose}
    >
      <Fields>
        <p>
          {first ? `${first}, you` : 'You'} own {practiceName}. A practice can’t be left without its owner, so it has to
          be closed before your account can be deleted.
        </p>
        {!isOpenPractice && <p>Switch to that practice, then open Settings › Data and BAA.</p>}
      </Fields>
    </Dialog>
  )
}
