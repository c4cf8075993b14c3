/*
 * Draws a row for each of a contact's numbers, each with its own state for recording and asking. A
 * row checks whether the client texted first, and consentRow turns that and the contact into the
 * wording and the actions on offer. Recording opens a dialog whose saved contact goes up through
 * onRecorded, while asking sends a request over a suitable line. A row never marks consent as
 * given by itself: that wording changes with the props.
 */
import { useState } from 'react'

import type { StoryText } from '#renderer/contacts/story/buildStory.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { navigateTo, textsPath } from '#renderer/frame/shell/navigation.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'
import { formatPhone, samePhone } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import type { ConversationRecord } from '#shared/messages/messages.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { AboutActions, AboutBlock, AboutSub } from './AboutBlock.tsx'
import { ASK_FAILURES, askLineFor, consentRow } from './consentRow.ts'
import { RecordConsentDialog } from './RecordConsentDialog.tsx'

export interface TextingConsentProps {
  contact: PersonRecord
  texts: readonly StoryText[]
  conversations: readonly ConversationRecord[]
  lines: readonly LineRecord[]
  memberName: (id: string | undefined) => string | null
  onRecorded: (contact: PersonRecord) => void
}

/** Whether each of the contact's numbers may get texts about payments, and the two ways to get that consent. */
export function TextingConsent(props: TextingConsentProps) {
  const { phones } = props.contact
  if (phones.length === 0) return null
  return (
    <AboutBlock label="Texting consent">
      {phones.map((number) => (
        <NumberConsent key={number} {...props} number={number} />
      ))}
    </AboutBlock>
  )
}

function NumberConsent(props: TextingConsentProps & { number: string }) {
  const { contact, number, texts, conversations, lines, memberName, onRecorded } = props
  // The dialog is mounted only while this is true, so each opening starts with today's date, an
  // empty tick box and a newly loaded script.
  const [recording, setRecording] = useState(false)
  const [asked, setAsked] = useState(false)
  // Only texts from the client count, and only those from this number, not from the contact's
  // others.
  const textedFirst = texts.some(({ direction, phone }) => direction === 'inbound' && samePhone(phone, number))
  // The error and the "Asked" line below also depend on canAsk, so they disappear once asking is
  // no longer offered.
  const { title, detail, hasReply, canRecord, canAsk } = consentRow(contact, number, textedFirst, memberName)

  const ask = useAction(
    async () => {
      // Takes down the confirmation of an earlier request, which could otherwise stand beside the
      // error of a new one.
      setAsked(false)
      const lineId = askLineFor(number, conversations, lines)
      // Thrown as a code, so a missing line takes the same path as a failed request and can get
      // its wording from ASK_FAILURES.
      if (!lineId) throw new Error('LINE_CANT_TEXT')
      return window.kivo.payments.askTextingConsent(lineId, number)
    },
    {
      check: ['contacts'],
      inline: true,
      failure: ASK_FAILURES.FAILED,
      codes: ASK_FAILURES,
      onDone: () => setAsked(true),
    },
  )

  // The number heads the row only if the contact has several, as a single one needs no telling
  // apart.
  return (
    <div className="kivo-about-block__item">
      {contact.phones.length > 1 && <AboutSub>{formatPhone(number)}</AboutSub>}
      <p>{title}</p>
      {detail && <AboutSub>{detail}</AboutSub>}
      <AboutActions>
        {hasReply && <LinkButton onClick={() => navigateTo(textsPath(number, null))}>See the reply</LinkButton>}
        {canRecord && <LinkButton onClick={() => setRecording(true)}>Record consent</LinkButton>}
        {canAsk && (
          <LinkButton disabled={ask.busy} onClick={ask.run}>
            Ask for texting consent
          </LinkButton>
        )}
      </AboutActions>
      {canAsk && ask.error && <ErrorLine>{ask.error}</ErrorLine>}
      {canAsk && asked && (
        <p className="kivo-text-quiet" role="status">
          Asked. When they reply YES, it shows here.
        </p>
      )}
      {recording && (
        <RecordConsentDialog
          personId={contact.person_id}
          number={number}
          onRecorded={onRecorded}
          onClose={() => setRecording(false)}
        />
      )}
    </div>
  )
}
