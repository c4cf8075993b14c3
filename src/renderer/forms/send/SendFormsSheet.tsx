/*
 * Collects what to send, to whom and by when, previews the invitation, and sends it over the
 * bridge. Due time, reminders, errors and preview are all worked out at each render from a few
 * pieces of state, so they can't drift apart. Sent rows still waiting are narrowed to the same
 * packet, or for a single form to rows with no packet and the same name, and useTheirSend looks
 * among those for this client's. A match shows a notice but doesn't stop the send.
 */
import './sendSheet.css'
import { Button, Input } from 'antd'
import { useId, useState, type FormEvent, type ReactNode } from 'react'

import { useChannelPref } from '#renderer/data/clients/useChannelPref.ts'
import type { SendFormsRequest } from '#renderer/data/clients/useSendForms.ts'
import { useEmailPaused } from '#renderer/data/practice/useEmailPaused.ts'
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { tabOf } from '#renderer/forms/sent/sentWords.ts'
import { useSentList } from '#renderer/forms/sent/useSentList.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { EmailPaused } from '#renderer/practice/reminders/NotWorking.tsx'
import { permitFor } from '#shared/clients/clientReach.ts'
import { normalizeEmail } from '#shared/clients/contacts.ts'
import { dueAt, minDueDate, validateSend } from '#shared/forms/formsSending.ts'
import type { SendFormsInput } from '#shared/forms/formsSent.ts'
import { firstName } from '#shared/values/words.ts'
import { Banner } from '#ui/Banner.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Field } from '#ui/Field.tsx'
import { MailIcon } from '#ui/icons/icons.ts'
import { DrawerPanel } from '#ui/page/DrawerPanel.tsx'
import { phoneFieldText } from '#ui/PhoneField.tsx'
import { showWhenMounted } from '#ui/showWhenMounted.ts'
import { useFocusBack } from '#ui/useFocusBack.ts'
import { useToast } from '#ui/useToast.ts'

import { ClientDetailsFields } from './ClientDetailsFields.tsx'
import { defaultDueDate, dueTimeHint, invitationPreview, remindersAhead, sentNotice } from './invitation.ts'
import { useFieldErrors } from './useFieldErrors.ts'
import { useTheirSend } from './useTheirSend.ts'
import { useWhatToSend } from './useWhatToSend.ts'
import { WhatToSendFields } from './WhatToSendFields.tsx'

interface SendFormsSheetProps {
  /**
   * The contact is read once, when the sheet mounts, while `visitAt` is read at each render.
   * Another client therefore needs a remount, but a moved visit updates the due date's default and
   * the notice in place.
   */
  preset: SendFormsRequest
  practiceName: string
  onClose: () => void
  onSent: (id: string) => void
}

export function SendFormsSheet({ preset, practiceName, onClose, onSent }: SendFormsSheetProps) {
  useFocusBack()
  // Ties the Send button to the form: the button sits in the drawer's footer, outside the form
  // element, and submits it by this id.
  const formId = useId()
  // Passing the function itself makes React call it once, on mount. The default date, the earliest
  // date, the checks and the reminders then all count from the same moment.
  const [now] = useState(Date.now)
  const zone = usePracticeZone()
  // Null until the user picks a day, so the default can still follow the practice's zone and the
  // visit. Only null falls back: once the input has been touched its value stands, even if it was
  // cleared.
  const [pickedDay, setDueDate] = useState<string | null>(null)
  const dueDate = pickedDay ?? defaultDueDate(now, zone, preset.visitAt)
  const [client, setClient] = useState({
    name: preset.contact?.name.trim() ?? '',
    email: preset.contact?.email?.trim() ?? '',
    phone: phoneFieldText(preset.contact?.phone ?? ''),
  })
  // Looks up the wish about email for the address as typed now, so it changes along with the
  // field. The reason is shown as a banner and isn't among the errors, so it doesn't block
  // sending.
  const wish = permitFor('email', { pref: useChannelPref(normalizeEmail(client.email)) }).reason
  const choice = useWhatToSend(preset.what)
  const { what, problem } = choice
  // `problem` is spread last, so it replaces whatever validateSend says about `what`. When there
  // is none, nothing is spread and validateSend's own result stands.
  const errors = useFieldErrors({
    ...validateSend({ what, ...client, dueDate }, now, zone),
    ...(problem && { what: problem }),
  })
  const toast = useToast()
  const emailPaused = useEmailPaused() === true
  // The exact moment the forms are due, made from the chosen day, the zone and the visit. The
  // reminders and the notice after sending both use it.
  const due = dueAt(dueDate, zone, preset.visitAt)
  // The request passes through `errors.submit`, so the field errors can follow how it ends.
  // `errors.atField` later decides whether the general error line is still needed.
  const send = useAction((input: SendFormsInput) => errors.submit(window.kivo.formsSent.send(input)), {
    check: ['forms', 'sent'],
    inline: true,
    failure: 'The forms weren’t sent. Check your connection and try again.',
    // The second argument is the input that was sent, so the notice names the client of that send.
    onDone({ id }, { name }) {
      // Paused email turns the toast into a warning, although the send itself was accepted.
      toast[emailPaused ? 'warning' : 'success'](sentNotice(name, due, now, emailPaused))
      // Comes last, because SendFormsProvider answers it by closing this sheet and leaving for
      // another page.
      onSent(id)
    },
  })
  // Colleagues may both think of it, and the client would then fill out everything twice.
  const unfinished = useTheirSend(
    client,
    useSentList().data?.filter(
      (row) =>
        tabOf(row, now) === 'waiting' &&
        (choice.kind === 'packet'
          ? row.packet_id === what?.id
          : !row.packet_id && row.packet_name === choice.form?.name),
    ),
  )
  // The visit may have been moved since.
  const isDueTooSoon = !!unfinished && !!preset.visitAt && Date.parse(unfinished.deadline_at) < preset.visitAt
  // One text for two places, the due date's hint and the preview, so both promise the same
  // reminders.
  const reminders = remindersAhead(due, now)
  // For a packet the preview uses its name, otherwise that of the single form, and neither while
  // nothing is chosen.
  const preview = invitationPreview(practiceName, client.name, (choice.packet ?? choice.form)?.name, dueDate, reminders)
  // After a failure of kind 'unknown' the button says "Check and send" instead of a plain "Send".
  const sendLabel = send.failure?.kind === 'unknown' ? 'Check and send' : 'Send'

  function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    // The form is `noValidate`, so `errors.check()` is what holds back bad input. Testing `what`
    // as well gives the action a choice that is certainly set.
    if (errors.check() && what) send.run({ what, ...client, dueDate, visitAt: preset.visitAt })
  }

  return (
    <DrawerPanel
      open
      title="Send forms to a client"
      onClose={() => send.busy || onClose()}
      footerNote={
        <span className="kivo-send-sheet__note">
          <MailIcon size={14} /> Sent by email
        </span>
      }
      footerActions={
        <>
          <Button disabled={send.busy} onClick={onClose}>
            Cancel
          </Button>
          <Button type="primary" htmlType="submit" form={formId} disabled={send.busy || choice.nothingToSend}>
            {send.busy ? 'Sending…' : sendLabel}
          </Button>
        </>
      }
    >
      <form id={formId} className="kivo-send-sheet" noValidate onSubmit={submit}>
        <EmailPaused onLeave={onClose} />
        <Section label="What to send">
          <WhatToSendFields choice={choice} errors={errors} />
        </Section>
        <Section label="Client">
          <ClientDetailsFields client={client} onChange={setClient} errors={errors} />
          {wish && <Banner>{wish}</Banner>}
          {unfinished && (
            <Banner
              action="Open"
              onAction={() => {
                // Closes the sheet before moving on, so it doesn't stay open over the page of the
                // earlier send.
                onClose()
                navigateTo(`/forms/sent/${encodeURIComponent(unfinished.id)}`)
              }}
            >
              {firstName(client.name)} already has “{unfinished.packet_name}” to fill out.{' '}
              {isDueTooSoon
                ? 'It’s due before this visit. If they need longer, change its due date.'
                : 'Sent again, it comes with a second link and more reminders.'}
            </Banner>
          )}
        </Section>
        <Section label="Due">
          <Field
            label="Due date"
            hint={`${dueTimeHint(dueDate, zone, preset.visitAt)} ${reminders}`}
            error={errors.errorOf('dueDate')}
            announce={errors.submitted}
          >
            {(control) => (
              <Input
                {...control}
                {...errors.control('dueDate')}
                type="date"
                min={minDueDate(now, zone)}
                value={dueDate}
                onChange={({ target }) => {
                  // Reports the edit along with the new day, as the other fields do, so an error
                  // about the old date can be dealt with.
                  errors.edited('dueDate')
                  setDueDate(target.value)
                }}
              />
            )}
          </Field>
        </Section>
        <Section label={`What ${firstName(client.name) ?? 'the client'} gets`}>
          <div className="kivo-send-sheet__preview">
            <dl>
              <dt>To</dt>
              <dd>{client.email.trim() || 'The client’s email'}</dd>
              <dt>Subject</dt>
              <dd>{preview.subject}</dd>
            </dl>
            <ul>
              {preview.lines.map((line) => (
                <li key={line}>{line}</li>
              ))}
            </ul>
          </div>
        </Section>
        {send.error && !errors.atField && <ErrorLine ref={showWhenMounted}>{send.error}</ErrorLine>}
      </form>
    </DrawerPanel>
  )
}

/**
 * Groups fields under a heading; the label can change while typing, as with the client's first
 * name above the preview.
 */
function Section({ label, children }: { label: string; children: ReactNode }) {
  return (
    <section className="kivo-send-sheet__section">
      <h2>{label}</h2>
      {children}
    </section>
  )
}
