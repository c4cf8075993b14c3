/*
 * Shows one waiting person: who they are, what they wanted, and the buttons to call, text, offer a
 * time or remove them. The row keeps no waitlist state of its own. Offering only hands the entry
 * to the shared actions object, from which the parent view opens the dialog, while removal runs
 * directly by id. Messages come back through the same object and appear under the row they belong
 * to.
 */
import { useCallBack } from '#renderer/calls/place/useCallBack.ts'
import { usePhoneNow } from '#renderer/data/clients/usePastOwners.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { navigateTo, submissionPath, textsPath } from '#renderer/frame/shell/navigation.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { WaitlistEntry } from '#shared/schedule/schedule.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { MessageIcon, PhoneIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'

import type { WaitlistActions } from './useWaitlistActions.ts'
import { waitlistSourceLabel, waitlistWhen, waitlistWho } from './waitlistRules.ts'

interface WaitlistRowProps {
  entry: WaitlistEntry
  /** Null when the list shows one calendar only. */
  calendarName: string | null
  actions: WaitlistActions
  /**
   * Decided by the parent from the entry's calendar. False hides the offer button but leaves
   * calling, texting and removing in place.
   */
  canOffer: boolean
}

export function WaitlistRow({ entry, calendarName, actions, canOffer }: WaitlistRowProps) {
  const { id, client_name, client_email, submission_id } = entry
  // The row uses this number instead of entry.client_phone throughout, for display, calling and
  // texting. When it is empty, the call and text buttons are left out.
  const phone = usePhoneNow(entry.client_phone, entry.created_at, client_name)
  const { name, known, hint, openForm } = waitlistWho(entry)
  const zone = usePracticeZone()
  const isOffered = entry.status === 'offered'
  // Called even without a phone number, since a hook can't be conditional; the button that would
  // run it is then not rendered.
  const calling = useCallBack(entry.action_line_id, phone)
  // All rows share a single note, so each shows it only if the id matches its own. The paragraph
  // below renders even without a note, which lets its live region exist before text arrives in it.
  const note = actions.note?.id === id ? actions.note : null
  // Under the name, a hint from waitlistWho takes the place of the contact details. Otherwise the
  // phone number is shown only beside a client_name, and the email only if there is a client_name
  // or a phone. Someone with a phone and email but no client_name thus gets just the email on that
  // line.
  return (
    <li className="kivo-waitlist__row">
      <div className="kivo-schedule__lines">
        <span className="kivo-schedule__row">
          {known ? <strong>{name}</strong> : <em>{name}</em>}
          {isOffered && <StatusTag tone="tint">{entry.offer_texted ? 'Offered · texted' : 'Offered'}</StatusTag>}
        </span>
        <small>
          {hint ?? dots(client_name && formatPhone(phone), (client_name || phone) && client_email)}{' '}
          {kivoConfig.practiceScope && openForm && submission_id && (
            <LinkButton onClick={() => navigateTo(submissionPath(submission_id, entry.form_id))}>Open form</LinkButton>
          )}
        </small>
      </div>
      <div className="kivo-schedule__lines">
        {waitlistWhen(entry, zone)}
        <small>{dots(calendarName, waitlistSourceLabel(entry))}</small>
      </div>
      <div className="kivo-waitlist__actions">
        {phone && (
          <>
            <ActionButton look="icon" aria-label={`Call ${name}`} busy={calling.busy} onClick={calling.run}>
              <PhoneIcon size={16} />
            </ActionButton>
            <ActionButton
              look="icon"
              aria-label={`Text ${name}`}
              onClick={() => navigateTo(textsPath(phone, entry.action_line_id))}
            >
              <MessageIcon size={16} />
            </ActionButton>
          </>
        )}
        {canOffer && (
          <ActionButton onClick={() => actions.setOffering(entry)}>
            {isOffered ? 'Offer again' : 'Offer a time'}
          </ActionButton>
        )}
        <LinkButton tone="urgent" disabled={actions.remove.isBusy(id)} onClick={() => actions.remove.run(id)}>
          Remove
        </LinkButton>
      </div>
      <p className={note?.tone === 'error' ? 'kivo-schedule__error' : 'kivo-schedule__hint'} aria-live="polite">
        {note?.text}
      </p>
    </li>
  )
}
