/*
 * Lays out the practice's messaging settings and routes each edit to one `change` function.
 * `MessagingSection` loads the settings and deals with the loading, failed and unavailable states;
 * `Cards` takes over once there is data. Switches and times are sent as soon as they change, while
 * the reminder wording is kept as a draft that the previews follow, and is sent only on request.
 * When reminders have moved elsewhere, a signpost replaces their cards.
 */
import { useId } from 'react'

import { Column, Columns, SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import { ReminderSignpost } from '#renderer/practice/reminders/ReminderSignpost.tsx'
import { useRemindersMoved } from '#renderer/practice/reminders/useRemindersMoved.ts'
import type { MessagingSettings } from '#shared/messages/messagingSettings.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'

import { LinkPreviewsCard } from './LinkPreviewsCard.tsx'

import './messaging.css'
import { Previews } from './Previews.tsx'
import { QuietHoursCard } from './QuietHoursCard.tsx'
import { RemindersCard } from './RemindersCard.tsx'
import { useMessagingSettings, type MessagingFields } from './useMessagingSettings.ts'
import { useWording, type Words } from './useWording.ts'
import { WordingCard } from './WordingCard.tsx'

export function MessagingSection({ practiceName }: SectionProps) {
  const { from, value, saving, error, change } = useMessagingSettings()
  const moved = useRemindersMoved()
  const sub = moved
    ? 'Quiet hours and link previews, for the whole practice.'
    : 'Quiet hours and appointment reminders, for the whole practice.'
  // Null data is a state of its own, with its own message, apart from data that is still
  // undefined. The cards need both the settings and `value`.
  return (
    <SectionLayout title="Messaging" sub={sub} wide>
      {from.loading && <SkeletonList rows={4} label="Loading these settings" />}
      {from.failed && (
        <ErrorLine>
          Couldn’t load these settings. Check your connection and try again.{' '}
          <LinkButton onClick={() => void from.reload()}>Try again</LinkButton>
        </ErrorLine>
      )}
      {from.data === null && <p role="alert">Messaging settings aren’t available yet.</p>}
      {from.data && !from.data.can_edit && <p>Only the practice owner or an admin can change these.</p>}
      <ErrorLine>{error}</ErrorLine>
      {from.data && value && (
        <Cards
          settings={from.data}
          value={value}
          saving={saving}
          moved={moved}
          practiceName={practiceName || 'Your practice'}
          change={change}
        />
      )}
    </SectionLayout>
  )
}

interface CardsProps {
  settings: MessagingSettings
  /** With the changes that are on their way. */
  value: MessagingFields
  saving: boolean
  moved: boolean
  practiceName: string
  /**
   * `saveWording` takes true to mean that the changes were saved.
   */
  change: (changes: Partial<MessagingFields>) => Promise<boolean>
}

function Cards({ settings, value, saving, moved, practiceName, change }: CardsProps) {
  // Used only in the moved layout, but called up here because a hook may not sit behind the early
  // return below.
  const titleId = useId()
  const { timezone, can_edit: canEdit, reminder_defaults: defaults } = settings
  // What remains after taking out quiet hours and link previews is the reminder settings, which
  // the wording, the cards and the signpost all share.
  const { quiet_hours: quiet, link_previews, ...reminders } = value
  const wording = useWording(reminders, defaults)
  // The result isn't needed here: a failure reaches the reader through the `error` line in
  // `MessagingSection`.
  const update = (changes: Partial<MessagingFields>) => void change(changes)

  const cards = (
    <>
      <QuietHoursCard
        quiet={quiet}
        timezone={timezone}
        canEdit={canEdit}
        onChange={(quiet_hours) => update({ quiet_hours })}
      />
      <LinkPreviewsCard
        on={link_previews.enabled}
        canEdit={canEdit}
        onChange={(enabled) => update({ link_previews: { enabled } })}
      />
    </>
  )
  // Neither the wording card nor the previews appear in this layout, as both belong to the
  // reminders.
  if (moved) {
    return (
      <>
        {cards}
        <SettingsSection>
          <ReminderSignpost
            className="kivo-messaging__signpost"
            reminders={reminders}
            canOpen={canEdit}
            titleId={titleId}
          />
        </SettingsSection>
      </>
    )
  }

  // The words are fixed when the button is pressed, so `noteSaved` is told exactly what was sent,
  // even if more is typed meanwhile. A failed save skips it, and the draft isn't marked as saved.
  const saveWording = async (words: Words) => (await change(words)) && wording.noteSaved(words)
  return (
    <Columns>
      <Column>
        {cards}
        <RemindersCard reminders={reminders} canEdit={canEdit} onChange={update} />
        {reminders.enabled && (
          <WordingCard
            wording={wording}
            channels={reminders.channels}
            canEdit={canEdit}
            saving={saving}
            onSave={() => void saveWording(wording.words)}
          />
        )}
      </Column>
      {reminders.enabled && (
        <Previews words={wording.words} reminders={reminders} practiceName={practiceName} quiet={quiet} />
      )}
    </Columns>
  )
}
