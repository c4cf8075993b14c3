/*
 * Draws the card in which the reminder texts are edited and saved. The draft lives in the wording
 * object that the caller passes in: typing goes to its edit method and comes back as new words.
 * Nothing is stored until the save button calls onSave, and that button stays disabled while the
 * texts are unchanged, have a problem or are being saved.
 */
import { Button } from 'antd'

import { CardBody } from '#renderer/account/settings/SectionLayout.tsx'
import { WordingFields } from '#renderer/practice/reminders/WordingFields.tsx'
import type { ReminderSettings } from '#shared/messages/messagingSettings.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { type Wording } from './useWording.ts'

interface WordingCardProps {
  wording: Wording
  channels: ReminderSettings['channels']
  canEdit: boolean
  /**
   * The button says “Saving…” only if the texts also differ from the saved ones, so a save of
   * another setting doesn't change its label while the wording is untouched.
   */
  saving: boolean
  onSave: () => void
}

export function WordingCard({ wording, channels, canEdit, saving, onSave }: WordingCardProps) {
  const { words, isChanged, problem, edit } = wording
  return (
    <SettingsSection
      title="Wording"
      description="Only the date, time, first name and clinician can go in. Never the reason for the visit."
    >
      <CardBody>
        <WordingFields words={words} channels={channels} disabled={!canEdit} onChange={edit} />
        {canEdit && (
          <div className="kivo-messaging__chips">
            <Button type="primary" disabled={!isChanged || problem !== null || saving} onClick={onSave}>
              {saving && isChanged ? 'Saving…' : 'Save wording'}
            </Button>
            {isChanged && (
              <LinkButton disabled={saving} onClick={wording.revert}>
                Undo changes
              </LinkButton>
            )}
            <LinkButton onClick={wording.useDefaults}>Use the default wording</LinkButton>
          </div>
        )}
      </CardBody>
    </SettingsSection>
  )
}
