/*
 * Shows a short notice that says how appointment reminders stand and where they are set. The
 * heading combines the settings with the sending facts through sendingOf, and the link opens the
 * editor for appointment emails. People who can't open that page get a text that names who can.
 */
import './reminderSignpost.css'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import type { ReminderSettings } from '#shared/messages/messagingSettings.ts'
import { dots } from '#shared/values/words.ts'
import { cx } from '#ui/cx.ts'
import { ArrowRightIcon, CalendarCheckIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { builtinPath } from './builtinWords.ts'
import { sendingOf, type SendingFacts } from './sending.ts'
import { useSendingFacts } from './useSendingFacts.ts'

/**
 * Without settings the heading makes no claim about their state. With them it gives the word for
 * the state, then the channels, then what is missing.
 */
function reminderSignpostWords(reminders: ReminderSettings | null, facts: SendingFacts): string {
  if (!reminders) return 'Appointment reminders'
  const { enabled: on, channels } = reminders
  const { word, missing } = sendingOf({ key: 'appointment_emails', on, channels }, facts)
  // Both channels on gives “Text and email”, and neither gives false. The line below also leaves
  // the channels out when reminders are off, since they would say nothing about what is sent.
  const ways = channels.sms && channels.email ? 'Text and email' : channels.email ? 'Email' : channels.sms && 'Text'
  return dots(`Appointment reminders: ${word}`, on && ways, missing?.text)
}

interface ReminderSignpostProps {
  reminders: ReminderSettings | null
  canOpen: boolean
  /**
   * Ties the section to its heading for screen readers, so it must be unique on the page.
   */
  titleId: string
  /** The frame's. */
  className?: string
}

/** Stands where reminders were set before they moved to the automations. */
export function ReminderSignpost({ reminders, canOpen, titleId, className }: ReminderSignpostProps) {
  const facts = useSendingFacts()
  return (
    <section className={cx('kivo-reminder-signpost', className)} aria-labelledby={titleId}>
      <CalendarCheckIcon size={18} />
      <div>
        <h3 id={titleId}>{reminderSignpostWords(reminders, facts)}</h3>
        <p>
          {canOpen
            ? 'Reminders and confirmations now live in Forms › Automations, with every email Kivo sends on its own.'
            : 'Reminders and confirmations live in Forms › Automations. Owners and admins change them there.'}
        </p>
        {canOpen && (
          <LinkButton icon={<ArrowRightIcon size={14} />} onClick={() => navigateTo(builtinPath('appointment_emails'))}>
            Open in Automations
          </LinkButton>
        )}
      </div>
    </section>
  )
}
