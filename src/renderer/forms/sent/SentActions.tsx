/*
 * Offers what can be done with one send, from calling the client to turning off the link, and the
 * dialogs this needs. The requests made here share one useAction, so buttons and dialogs are busy
 * together and show the same error; a success reloads the sent queries, closes the dialog and
 * leaves a notice. A single dialog name says what is open, which lets one dialog hand over to
 * another, as from the reminder to the change of email. An address that differs from Contacts, or
 * a client's wish about email, adds a warning but blocks nothing.
 */
import { useState } from 'react'

import { useChannelPref } from '#renderer/data/clients/useChannelPref.ts'
import { usePhoneNow } from '#renderer/data/clients/usePastOwners.ts'
import { useEmailPaused } from '#renderer/data/practice/useEmailPaused.ts'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { dueLabel, noReminder, SEND_LINK_YOURSELF } from '#renderer/forms/send/invitation.ts'
import { openDialer } from '#renderer/frame/shell/navigation.ts'
import { EMAIL_PAUSED } from '#renderer/practice/reminders/sending.ts'
import { permitFor } from '#shared/clients/clientReach.ts'
import { normalizeEmail } from '#shared/clients/contacts.ts'
import { toE164Number } from '#shared/clients/phone.ts'
import type { SentActionResult, SentDetail, SentRow } from '#shared/forms/formsSent.ts'
import { addDays } from '#shared/time/day.ts'
import { firstName } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Banner } from '#ui/Banner.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { AlertTriangleIcon, BellIcon, CalendarClockIcon, LinkIcon, PhoneIcon, ResetIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'

import { DueTimeDialog, ReactivateDialog } from './DueDialogs.tsx'
import { EditClientDialog } from './EditClientDialog.tsx'
import { newAddressOf } from './newAddressOf.ts'
import { isEnded, isLive, tabOf } from './sentWords.ts'
import { SENT_KEY } from './useSentList.ts'

interface SentActionsProps {
  row: SentRow
  /**
   * Undefined until the detail has loaded. The row alone decides which actions are offered, except
   * that editing, calling and the warnings need the detail.
   */
  detail: SentDetail | undefined
  admin: boolean
  now: number
  onReactivated: () => void
}

/**
 * The names edit and changeEmail open the same dialog; only changeEmail fills in the address from
 * Contacts.
 */
type DialogName = 'due' | 'reactivate' | 'edit' | 'changeEmail' | 'remind' | 'resend' | 'revoke'

export function SentActions({ row, detail, admin, now, onReactivated }: SentActionsProps) {
  const [dialog, setDialog] = useState<DialogName | null>(null)
  const [notice, setNotice] = useState<string | null>(null)
  // The request ignores its second argument, the success text. useAction passes it on to onDone,
  // so each caller states its text next to its request.
  const action = useAction(
    async (request: () => Promise<SentActionResult>, _notice: string) => {
      // Otherwise the text of an earlier success would still stand there while a new request runs.
      setNotice(null)
      const result = await request()
      // An UNKNOWN result reloads as a success does, while other failures leave the loaded data
      // alone. The reload isn't awaited, so a slow one doesn't keep the buttons busy.
      if (result.ok || result.code === 'UNKNOWN') void reloadQueries(SENT_KEY)
      return result
    },
    {
      check: null,
      inline: true,
      failure: 'That didn’t work. Try again.',
      // The dialog has to close for the notice to be seen, because the message line is hidden
      // while one is open.
      onDone(_result, _request, text) {
        setNotice(text)
        setDialog(null)
      },
    },
  )

  // Clears the last error first. The shell props hand the same error to the dialogs, so a new one
  // would otherwise open with the failure of the one before.
  function open(name: DialogName) {
    action.clear()
    setDialog(name)
  }

  const { id } = row
  const { formsSent } = window.kivo
  const { busy, error } = action
  const first = firstName(row.recipient_name)
  const phone = toE164Number(usePhoneNow(detail?.recipient_phone, row.sent_at, row.recipient_name))
  const email = detail?.recipient_email
  // The key includes the address that was compared, so a corrected one starts a new comparison
  // instead of reusing the old answer. The people signal does the same for changes in Contacts.
  const { data: newAddress } = useLoad({
    key: [...SENT_KEY, 'newAddress', id, email],
    // The enabled flag already holds this back until the detail has an email, so null is only the
    // answer for a missing detail.
    load: async () => (detail ? newAddressOf(detail) : null),
    enabled: !!email,
    live: { signals: ['people'], focus: false, pollMs: false },
  })
  // Holds the reason that permitFor gives for the client's email preference. It is only shown:
  // reminding and resending stay possible after the warning.
  const wish = permitFor('email', { pref: useChannelPref(normalizeEmail(email)) }).reason
  const emailPaused = useEmailPaused()
  // While email is paused, saying that something was emailed would mislead, so the advice to send
  // the link oneself takes the place of the notice.
  const emailed = (notice: string) => (emailPaused ? SEND_LINK_YOURSELF : notice)
  // Gives the reason why no reminder will follow a due time. Where there is none, the due date
  // notice falls back to saying that reminders follow the new date.
  const unreminded = (due: number) => (emailPaused ? EMAIL_PAUSED.detail : noReminder(due, now))
  // Runs straight from the button when there is nothing to warn about, and otherwise from the
  // remind dialog.
  const remind = () =>
    action.run(() => formsSent.sendReminder(id), emailed(`Reminder emailed${email ? ` to ${email}` : ''}.`))
  // Waiting and live differ for a send that is overdue but not yet ended on the service. If it was
  // due at 5 pm and it's now 6 pm, it is live but not waiting: the due date can be changed and the
  // link turned off, while copying the link and reminding are not offered.
  const waiting = tabOf(row, now) === 'waiting'
  const live = isLive(row)
  // Shown in the resend and reactivate dialogs, where the link is about to be emailed. Its button
  // replaces the open dialog with the one that changes the email.
  const caution = (newAddress || wish) && (
    <div className="kivo-dialog__text">
      {newAddress && (
        <Banner action="Change the email" onAction={() => open('changeEmail')}>
          In Contacts, {first ?? 'the client'} has {newAddress}. If {email} is someone else’s, they would learn who your
          client is.
        </Banner>
      )}
      {wish && <Banner>{wish}</Banner>}
    </div>
  )
  // Spread into the dialogs that run their request through the shared action. EditClientDialog
  // takes only onClose from it.
  const shell = { busy, error, onClose: () => setDialog(null) }

  const button = (Icon: typeof LinkIcon, label: string, onClick: () => void) => (
    <ActionButton busy={busy} onClick={onClick}>
      <Icon size={16} />
      {label}
    </ActionButton>
  )

  // Uses attempt rather than run because the result is needed: only after a success may the page
  // move to the waiting tab. After a failure the list stays where it is.
  async function reactivate(day: string) {
    if (await action.attempt(() => formsSent.reactivate(id, day), emailed(`New link emailed. Due ${dueLabel(day)}.`)))
      onReactivated()
  }

  // The warnings at the top need a live send; for an ended one the reactivate dialog carries them
  // instead. Copying the link and calling are open to everyone here, and the other actions to
  // admins only. For an overdue send the due date dialog starts 7 days from now, because its old
  // time has passed. The remind and resend dialogs each come in two forms whose conditions exclude
  // each other, so a reload may swap one for the other while it is open.
  return (
    <>
      {newAddress && live && (
        <p className="kivo-sent-detail__risk">
          <AlertTriangleIcon size={16} />
          <span>
            These forms and their reminders go to {email}. In Contacts, {first ?? 'the client'} has {newAddress}.{' '}
            {admin && <LinkButton onClick={() => open('changeEmail')}>Change the email</LinkButton>}
          </span>
        </p>
      )}
      {wish && live && (
        <p className="kivo-sent-detail__risk">
          <AlertTriangleIcon size={16} />
          {wish} These reminders go out by email until the link is turned off.
        </p>
      )}
      <div className="kivo-sent-detail__actions">
        {phone && (
          <ActionButton look="filled" onClick={() => openDialer(phone)}>
            <PhoneIcon size={16} />
            Call {first}
          </ActionButton>
        )}
        {waiting &&
          button(LinkIcon, 'Copy link', () =>
            action.run(() => formsSent.copyLink(id), 'Link copied. Only this client should use it.'),
          )}
        {waiting && admin && button(BellIcon, 'Send reminder', () => (newAddress || wish ? open('remind') : remind()))}
        {live && admin && button(CalendarClockIcon, 'Change due date', () => open('due'))}
        {isEnded(row) && admin && button(ResetIcon, 'Reactivate', () => open('reactivate'))}
        {admin && (
          <RowMenu
            label="More actions"
            items={[
              { label: 'Edit client details', disabled: !detail, onSelect: () => open('edit') },
              live && { label: 'Resend invitation', onSelect: () => open('resend') },
              live && 'divider',
              live && { label: 'Turn off link', danger: true, onSelect: () => open('revoke') },
            ]}
          />
        )}
      </div>
      {!admin && tabOf(row, now) !== 'complete' && (
        <p className="kivo-text-quiet">
          To {live ? 'change the due date or turn off the link' : 'reactivate these forms'}, ask an owner or admin.
        </p>
      )}
      {!dialog && (error ?? notice) && (
        <p className="kivo-sent-detail__message" role={error ? 'alert' : 'status'}>
          {error ?? notice}
        </p>
      )}

      {dialog === 'due' && (
        <DueTimeDialog
          {...shell}
          initial={waiting ? Date.parse(row.deadline_at) : addDays(now, 7)}
          unreminded={unreminded}
          onSave={(time) =>
            action.run(
              () => formsSent.changeDueDate(id, time),
              `Due date changed. ${unreminded(Date.parse(time)) ?? 'Reminders follow the new date.'}`,
            )
          }
        />
      )}
      {dialog === 'reactivate' && (
        <ReactivateDialog
          {...shell}
          firstName={first}
          email={email}
          now={now}
          emailPaused={emailPaused === true}
          unreminded={unreminded}
          onSave={(day) => void reactivate(day)}
        >
          {caution}
        </ReactivateDialog>
      )}
      {(dialog === 'edit' || dialog === 'changeEmail') && detail && (
        <EditClientDialog
          detail={detail}
          // Whoever adds a phone number doesn't ask for a new link, and the client may have given another address.
          newAddress={dialog === 'changeEmail' ? newAddress : null}
          onClose={shell.onClose}
        />
      )}
      {dialog === 'remind' && !newAddress && (
        <Dialog
          {...shell}
          title={`Email the reminder to ${first ?? 'the client'}?`}
          action={{ label: 'Send reminder', onClick: remind }}
        >
          <p className="kivo-dialog__text">{wish}</p>
        </Dialog>
      )}
      {dialog === 'remind' && newAddress && (
        <Dialog
          {...shell}
          title={`Send the reminder to ${email}?`}
          action={{ label: 'Change the email', onClick: () => open('changeEmail') }}
        >
          <p className="kivo-dialog__text">
            {first ?? 'The client'} has another email in Contacts: {newAddress}. If {email} is someone else’s, they
            would learn who your client is.{' '}
            {emailPaused
              ? `Changing it here turns off the link that went there. ${SEND_LINK_YOURSELF}`
              : 'Changing it here sends a new link to the right one.'}
          </p>
          <LinkButton disabled={busy} onClick={remind}>
            Send it to {email} all the same
          </LinkButton>
        </Dialog>
      )}
      {dialog === 'resend' && !waiting && (
        <Dialog
          {...shell}
          title={`${first ? `${first}’s` : 'This'} link is past due`}
          action={{ label: 'Change due date', onClick: () => open('due') }}
        >
          <p className="kivo-dialog__text">
            It may not open any more, and the invitation has the same link. Change the due date first, then resend it.
          </p>
        </Dialog>
      )}
      {dialog === 'resend' && waiting && (
        <Dialog
          {...shell}
          title={`Email the invitation to ${first ?? 'the client'} again?`}
          action={{
            label: 'Resend invitation',
            // Resending keeps the old link and due date, so this form needs a waiting send. An
            // overdue one gets the dialog above, which leads to the due date first.
            onClick: () => action.run(() => formsSent.resend(id), emailed('Invitation emailed again.')),
          }}
        >
          <p className="kivo-dialog__text">
            The same email as the first time, with the same link and due date, to{' '}
            {detail?.recipient_email || 'the client’s email'}. Use it when the first email went missing. To nudge them
            instead, send a reminder.
          </p>
          {caution}
        </Dialog>
      )}
      {dialog === 'revoke' && (
        <Dialog
          {...shell}
          title={`Turn off ${first ? `${first}’s` : 'this'} link?`}
          action={{
            label: 'Turn off link',
            danger: true,
            // Once the reloaded row says revoked, isEnded holds, and Reactivate takes the place of
            // the actions for a live send.
            onClick: () => action.run(() => formsSent.revoke(id), 'Link turned off.'),
          }}
        >
          <p className="kivo-dialog__text">
            The client can’t open the packet any more and reminders stop. Forms already sent in stay in your Inbox. You
            can reactivate it later with a new link.
          </p>
        </Dialog>
      )}
    </>
  )
}
