/*
 * Renders the people an offer reaches as an ordered list, with one text and one email status for
 * each. It serves both the dry run, where wording describes what would happen, and the real
 * result. A text status of needs_device_offer hands the person to a component that sends the text
 * from this computer; other statuses become words, checked against the person's texting permit
 * during a dry run. A text sent from here is remembered only in that row's own state, and the
 * parent hears of it through onTexted.
 */
import { useState } from 'react'

import { usePhoneNow } from '#renderer/data/clients/usePastOwners.ts'
import { useReach } from '#renderer/data/clients/useReach.ts'
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { textOutcome } from '#renderer/messages/texting/sendTexts.ts'
import type { OfferOpeningResult, WaitlistEntry } from '#shared/schedule/schedule.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { channelWords, personName, type ChannelWords } from './offerWords.ts'
import { useOfferPermit } from './useOfferPermit.ts'

const NOT_SENT = 'The text couldn’t be sent. Try again.'

interface OfferPeopleProps {
  title: string
  offer: OfferOpeningResult
  entries: readonly WaitlistEntry[]
  now: number
  onTexted?: (id: string) => void
}

/** Whom an offer reaches, and how. */
export function OfferPeople({ title, offer, entries, now, onTexted }: OfferPeopleProps) {
  const zone = usePracticeZone()
  // This return has to stay below the hook call, since React needs the same hooks in the same
  // order on each render.
  if (offer.results.length === 0) return null
  return (
    <div className="kivo-schedule__field">
      <h3 className="kivo-schedule__label">{title}</h3>
      <ol className="kivo-schedule__list" aria-label={title}>
        {offer.results.map(({ id, position, sms, email }) => {
          // Undefined when the person is no longer in the entries passed in. The row still
          // renders, and personName falls back to a general wording.
          const entry = entries.find((one) => one.id === id)
          return (
            <li key={id} className="kivo-offer-opening__person">
              <span className="kivo-schedule__hint">{position}</span>
              <span>{personName(entry)}</span>
              <span className="kivo-text-quiet kivo-offer-opening__channels">
                {sms.status === 'needs_device_offer' ? (
                  <TextFromHere offer={offer} entry={entry} onTexted={() => onTexted?.(id)} />
                ) : (
                  <TextFromService
                    words={channelWords(sms, 'sms', now, zone)}
                    isPlanned={offer.dry_run}
                    entry={entry}
                  />
                )}
                <Words {...channelWords(email, 'email', now, zone)} />
              </span>
            </li>
          )
        })}
      </ol>
    </div>
  )
}

function Words({ text, tone }: ChannelWords) {
  return text ? <span data-tone={tone}>{text}</span> : null
}

interface TextFromServiceProps {
  words: ChannelWords
  isPlanned: boolean
  entry: WaitlistEntry | undefined
}

function TextFromService({ words, isPlanned, entry }: TextFromServiceProps) {
  const { may, reason } = useOfferPermit(entry)
  // The permit's reason matters only before sending, and only if the planned words don't already
  // report a problem. Say the plan is "Text goes now" and there is a reason: with may at 'no' the
  // reason replaces those words, otherwise both appear. After the real send, the service's result
  // stands alone.
  const isDoubtful = isPlanned && words.text !== '' && words.tone !== 'problem' && reason !== null
  return (
    <>
      {isDoubtful && <Words tone="problem" text={reason} />}
      {!(isDoubtful && may === 'no') && <Words {...words} />}
    </>
  )
}

/** For someone whose number only opens where the line's key is. */
function TextFromHere({
  offer,
  entry,
  onTexted,
}: {
  offer: OfferOpeningResult
  entry: WaitlistEntry | undefined
  onTexted: () => void
}) {
  const [sent, setSent] = useState(false)
  // A missing or unreadable time parses to NaN, which becomes null here, meaning no scheduled
  // time. The same value later picks between the "scheduled" and "sent" wording.
  const sendAt = Date.parse(offer.texts_wait_until ?? '') || null
  const text = useAction(
    (lineId: string, phone: string) => textOutcome(lineId, phone, offer.preview.sms_text, sendAt),
    {
      check: ['messages'],
      inline: true,
      failure: NOT_SENT,
      codes: { UNKNOWN: 'Kivo can’t tell whether the text went out. Look in Messages.' },
      // Runs once the text has gone through: the row switches to its final wording, and the parent
      // learns which person was texted.
      onDone: () => {
        setSent(true)
        onTexted()
      },
    },
  )

  const lineId = entry?.action_line_id ?? undefined
  const reach = usePhoneNow(entry?.client_phone, entry?.created_at ?? null, entry?.client_name)
  const { phone, text: permit } = useReach(reach, { lineId })
  // In a dry run nothing has been offered yet, so this branch only announces the later step and
  // gives no button. All hooks sit above it because dry_run can change between renders.
  if (offer.dry_run)
    return (
      <>
        <Words tone="problem" text={permit.reason ?? ''} />
        {permit.may !== 'no' && <Words tone="action" text="Text from this computer, after you send" />}
      </>
    )
  if (!lineId || !phone) return <Words tone="action" text="Their number opens on a computer with this line’s key" />
  if (permit.may === 'no') return <Words tone="problem" text={`${permit.reason} Call them.`} />
  // Replaces the button after a success, so the same row can't send the text twice while it stays
  // mounted.
  if (sent)
    return (
      <Words tone="ok" text={sendAt ? 'Text scheduled for the end of quiet hours' : 'Text sent from this computer'} />
    )
  // After a failure of kind 'unknown' the text may already be out, so the button disappears and
  // only the error remains. After any other failure the button stays for another try.
  return (
    <>
      <Words tone="problem" text={permit.reason ?? ''} />
      {text.failure?.kind !== 'unknown' && (
        <LinkButton disabled={text.busy} onClick={() => text.run(lineId, phone)}>
          {text.busy ? 'Sending…' : 'Text from this computer'}
        </LinkButton>
      )}
      {text.error && (
        <span data-tone="problem" role="alert">
          {text.error}
        </span>
      )}
    </>
  )
}
