import './reminderSignpost.css'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import type { ReminderSettings } from '#shared/messagingSettings.ts'
import { dots } from '#shared/words.ts'
import { cx } from '#ui/cx.ts'
import { ArrowRightIcon, CalendarCheckIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { builtinPath } from './builtinWords.ts'

function reminderSignpostWords(reminders: ReminderSettings | null): string {
  if (!reminders) return 'Appointment reminders'
  if (!reminders.enabled) return 'Appointment reminders: Off'
  const { sms, email } = reminders.channels
  return dots('Appointment reminders: On', sms && email ? 'Text and email' : email ? 'Email' : sms && 'Text')
}

interface ReminderSignpostProps {
  reminders: ReminderSettings | null
  canOpen: boolean
  titleId: string
  /** The frame's. */
  className?: string
}

/** Stands where reminders were set before they moved to the automations. */
export function ReminderSignpost({ reminders, canOpen, titleId, className }: ReminderSignpostProps) {
  return (
    <section className={cx('kivo-reminder-signpost', className)} aria-labelledby={titleId}>
      <CalendarCheckIcon size={18} />
      <div>
        <h3 id={titleId}>{reminderSignpostWords(reminders)}</h3>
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
