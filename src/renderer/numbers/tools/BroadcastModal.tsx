/*
 * Sends one text to many numbers from a chosen line. Typed or pasted numbers pass through addTyped
 * into the recipient list, and sending first lists whatever is still in the field. The outcome
 * goes through refusalIn, which separates a refusal of the whole broadcast from a result with some
 * people skipped. People who were reached leave the list; skipped ones stay with their reason, so
 * the dialog can be sent again to just the rest.
 */
import { Button, Input, Select } from 'antd'

import './broadcast.css'
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { Row } from '#renderer/lineDialogs/FormParts.tsx'
import { skipReasonText } from '#renderer/messages/newText/newTextWords.ts'
import { skippedPeople, type SkippedPerson } from '#renderer/messages/newText/recipients.ts'
import { sendToEach } from '#renderer/messages/texting/sendTexts.ts'
import { noteSendRefusal, textingPausedNotice, currentTextingPause } from '#renderer/messages/texting/textingPause.ts'
import { useSenderLine } from '#renderer/messages/texting/useSenderLine.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { BULK_MAX_BODY, MAX_RECIPIENTS, type BroadcastResult } from '#shared/messages/bulkTexts.ts'
import { placeholdersIn } from '#shared/practice/placeholders.ts'
import { andList, dots, plural } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Banner } from '#ui/Banner.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Fields, Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { MessageGroupIcon, PlusIcon, SendIcon, TrashIcon, XIcon } from '#ui/icons/icons.ts'
import { useToast } from '#ui/useToast.ts'

import { lineOptions, NOT_ENCRYPTED } from './lineOptions.ts'
import { readNumbers } from './recipients.ts'

/**
 * The carrier notice needs more than this many recipients: 10 show none, 11 do.
 */
const MANY = 10

interface BroadcastModalProps {
  open: boolean
  lines: readonly LineRecord[]
  onClose: () => void
}

/** Stays mounted while it is closed, so that a half-written broadcast is still there. */
export function BroadcastModal({ open, lines, onClose }: BroadcastModalProps) {
  const toast = useToast()
  const { textLines, line, setLineId } = useSenderLine(lines)
  // Null when there is no line to send from, which disables the action and also stops sendNow.
  const lineId = line?.id ?? null
  // Numbers in the form readNumbers returns. The list, the skipped people and the removals are
  // matched by plain string equality, so a number in any other format would never match.
  const [recipients, setRecipients] = useState<readonly string[]>([])
  const [typed, setTyped] = useState('')
  const [problem, setProblem] = useState<string | null>(null)
  const [message, setMessage] = useState('')
  /** Whom the last broadcast didn't reach. */
  const [leftOut, setLeftOut] = useState<readonly SkippedPerson[]>([])
  const count = recipients.length
  // Everyone gets the same text, so a placeholder such as {first_name} has no single value. Any
  // that is found blocks sending and is named under the message.
  const unfilled = placeholdersIn(message)

  // The line and the recipients come in as arguments, because the state set by addTyped is not
  // visible until the next render. The message is read from the current render and trimmed here,
  // so the field keeps what was typed.
  const send = useAction(async (from: string, to: string[]) => refusalIn(await sendToEach(from, to, message.trim())), {
    failure: 'Broadcast failed',
    check: ['messages'],
    inline: true,
    codes: { UNKNOWN: 'Kivo can’t tell if the broadcast went out. Look in Messages before you send it again.' },
    onDone({ result }, _from, to) {
      // Skipped people are counted by name where there are any; otherwise the result's own failed
      // count is used. With three recipients and one skipped, the toast warns of 2 sent and 1
      // failed.
      const missing = skippedPeople(to, result)
      const failed = missing.length || result.failed
      toast[failed > 0 ? 'warning' : 'success'](`Broadcast complete: ${result.sent} sent, ${failed} failed`)
      setLeftOut(missing)
      // A long broadcast leaves time to list the next ones.
      const reached = to.filter((number) => missing.every(({ phone }) => phone !== number))
      // Filters the current list, not the one that was sent, so later additions survive. If A and
      // B were sent, B was skipped and C was added meanwhile, the list goes from A, B, C to B, C.
      setRecipients((now) => now.filter((number) => !reached.includes(number)))
      // While someone is left out, the dialog stays open and keeps its message for another try.
      if (missing.length > 0) return
      setMessage('')
      onClose()
    },
  })

  /** Lists what the number field holds. Null when some of it can't be listed: that stays in the field. */
  function addTyped(): string[] | null {
    const { numbers, unread, over } = readNumbers(typed, recipients)
    // Built as a local value since setRecipients takes effect only at the next render, while
    // sendNow needs the full list right away.
    const listed = [...recipients, ...numbers]
    setRecipients(listed)
    if (numbers.length > 1) toast.success(`${numbers.length} numbers added`)
    setTyped([...unread, ...over].join(', '))
    // Unreadable numbers are reported before those beyond the limit. Since both kinds stay in the
    // field, the limit message can follow once the unreadable ones are gone.
    setProblem(
      unread.length > 0
        ? `Not a US number: ${andList(unread)}`
        : over.length > 0
          ? `A broadcast reaches ${MAX_RECIPIENTS} people at most.`
          : null,
    )
    // Null stops sendNow, so nothing goes out while the field holds a leftover. The numbers that
    // could be read are on the list by then and need no retyping.
    return unread.length + over.length > 0 ? null : listed
  }

  function sendNow() {
    // Whoever sends means those in the field, too.
    const to = addTyped()
    if (to && lineId) send.run(lineId, to)
  }

  function remove(number: string) {
    // The skip reason goes together with the number; otherwise adding it again would bring back
    // the old mark.
    setRecipients(recipients.filter((one) => one !== number))
    setLeftOut(leftOut.filter(({ phone }) => phone !== number))
  }

  // The action is also enabled when the list is empty but the field has text, because sendNow
  // lists that text first.
  return (
    <Dialog
      open={open}
      title={
        <>
          <MessageGroupIcon size={18} /> Broadcast Message
        </>
      }
      width={560}
      onClose={onClose}
      busy={send.busy}
      error={send.error}
      action={{
        label: (
          <>
            <SendIcon size={14} /> Send Broadcast
          </>
        ),
        disabled: !lineId || (count === 0 && !typed.trim()) || !message.trim() || unfilled.length > 0,
        onClick: sendNow,
      }}
    >
      <Fields>
        <Labelled label="Send from">
          <Select aria-label="Send from" options={lineOptions(textLines)} value={lineId} onChange={setLineId} />
        </Labelled>
        <Labelled
          label={`Recipients (${count}/${MAX_RECIPIENTS})`}
          action={
            count > 0 && (
              <Button
                danger
                size="small"
                icon={<TrashIcon size={12} />}
                onClick={() => {
                  // Both lists are emptied for the same reason as in remove: a stale reason would
                  // reappear on a number added again.
                  setRecipients([])
                  setLeftOut([])
                }}
              >
                Clear all
              </Button>
            )
          }
        >
          <NumberInput typed={typed} problem={problem} onType={setTyped} onAdd={addTyped} />
          {count > 0 && (
            <ul className="kivo-broadcast__recipients">
              {recipients.map((number) => {
                // Undefined for a number the last broadcast didn't skip; the row is then unmarked
                // and shows the phone number alone.
                const reason = leftOut.find(({ phone }) => phone === number)?.reason
                return (
                  <li key={number} data-left-out={reason !== undefined}>
                    {dots(formatPhone(number), reason && skipReasonText(reason, false))}
                    <ActionButton
                      look="icon"
                      aria-label={`Remove ${formatPhone(number)}`}
                      onClick={() => remove(number)}
                    >
                      <XIcon size={12} />
                    </ActionButton>
                  </li>
                )
              })}
            </ul>
          )}
        </Labelled>
        <Labelled label="Message">
          <Input.TextArea
            aria-label="Message"
            rows={4}
            showCount
            maxLength={BULK_MAX_BODY}
            placeholder="Type your message here. This will be sent to all recipients above."
            value={message}
            onChange={({ target }) => setMessage(target.value)}
          />
          <ErrorLine>{unfilled.length > 0 && `A broadcast can’t fill in ${andList(unfilled)}.`}</ErrorLine>
          <Hint>{NOT_ENCRYPTED}</Hint>
        </Labelled>
        {count > MANY && (
          <Banner>
            Sending to {count} people. Carrier limits may apply. Messages are sent one at a time with a short delay to
            avoid being flagged as spam.
          </Banner>
        )}
        {count > 0 && <Hint>{dots(plural(count, 'recipient'), `~${count} SMS`)}</Hint>}
      </Fields>
    </Dialog>
  )
}

/** A broadcast that the service refused as a whole, as a failure. */
function refusalIn(result: BroadcastResult) {
  const { error_code: code, error_message } = result
  if (!code) return { ok: true as const, result }
  // The refusal is noted before the pause is read, and the pause is read only if noting it
  // returned something truthy. Swapping the two could miss a pause that this very refusal began.
  const pause = noteSendRefusal(code) && currentTextingPause()
  // A pause has its own notice, which wins over the service's message. For UNKNOWN the message is
  // null, leaving the wording to the codes given to useAction, where the user is told to look in
  // Messages before sending again.
  const message = pause ? textingPausedNotice(pause).body : code === 'UNKNOWN' ? null : error_message
  return { ok: false as const, code, message }
}

/**
 * The text and the problem live in BroadcastModal, not here, because sending must read the field
 * as well.
 */
interface NumberInputProps {
  typed: string
  problem: string | null
  onType: (text: string) => void
  onAdd: () => void
}

function NumberInput({ typed, problem, onType, onAdd }: NumberInputProps) {
  return (
    <>
      <Row>
        <Input
          className="kivo-broadcast__input"
          aria-label="Number"
          placeholder="Enter number or paste multiple..."
          status={problem ? 'error' : ''}
          value={typed}
          onChange={({ target }) => onType(target.value)}
          onPaste={(event) => {
            // A field of one line would run the pasted lines together.
            const pasted = event.clipboardData.getData('text')
            // A paste without line breaks is left to the browser and lands at the caret. One with
            // line breaks is appended to the end of the text instead: "A" in the field and "B",
            // "C" on two lines become "A, B, C". The filter drops an empty field and blank lines,
            // so no stray commas appear.
            if (!/[\r\n]/.test(pasted)) return
            event.preventDefault()
            onType([typed, ...pasted.split(/[\r\n]+/)].filter(Boolean).join(', '))
          }}
          onPressEnter={(event) => {
            // Enter would send the broadcast.
            event.preventDefault()
            onAdd()
          }}
        />
        <Button icon={<PlusIcon size={14} />} onClick={onAdd}>
          Add
        </Button>
      </Row>
      <ErrorLine>{problem}</ErrorLine>
      <Hint>Tip: Paste multiple numbers separated by commas or new lines</Hint>
    </>
  )
}
