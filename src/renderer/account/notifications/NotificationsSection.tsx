/*
 * Shows and changes which notifications this computer gives. `NotificationsSection` reads the
 * preferences once and passes them to its cards together with one `change` function, so the cards
 * hold no copy of the settings. A card calls `change` with just the fields it alters, and that
 * patch goes to `save`. The length of a pause is the exception, as `PauseLengthCard` gets nothing
 * from here and loads its own data.
 */
import { Select, Switch } from 'antd'
import { useState } from 'react'

import { CardLabel, Column, Columns, RowEnd, SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'
import { SwitchRow } from '#renderer/account/settings/SwitchRow.tsx'
import { usePrefs } from '#renderer/account/settings/usePrefs.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import type { ComputerPrefsPatch, NotificationPrefs, SwitchedNotice } from '#shared/account/computerPrefs.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Hint } from '#ui/Hint.tsx'
import { BellIcon, InfoIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { PauseLengthCard } from './PauseLengthCard.tsx'
import { QuietHoursCard } from './QuietHoursCard.tsx'

/**
 * What the cards on this page share. `change` takes a patch, so a card must not send back the
 * whole of `notices`.
 */
interface CardProps {
  notices: NotificationPrefs
  change: (changes: NonNullable<ComputerPrefsPatch['notifications']>) => void
}

/**
 * The record type makes a kind without a label a type error. The order here is also the order of
 * the rows.
 */
const KINDS: Record<SwitchedNotice, [label: string, description?: string]> = {
  missed: ['Missed calls and voicemail'],
  texts: ['Texts'],
  secure_chat: ['Secure chat messages'],
  website_chats: ['Website chats', 'When a visitor leaves their details'],
  forms: ['Form submissions', 'Only forms sent to you'],
  faxes: ['Faxes', 'A fax came in, or one you sent didn’t go through'],
}

/**
 * Apart from `KINDS` because team chat has three levels where the others are on or off.
 */
const TEAM_CHAT_CHOICES = [
  { value: 'all', label: 'All messages' },
  { value: 'dms', label: 'Direct messages and @mentions' },
  { value: 'off', label: 'Nothing' },
]

export function NotificationsSection({ lines }: SectionProps) {
  // The first item is skipped: the cards take the preferences from `Loaded`, which hands them over
  // once there are some to show.
  const [, save, read] = usePrefs()
  const change: CardProps['change'] = (notifications) => save({ notifications })
  // With the main switch off, the kinds, team chat and the lines are disabled but go on showing
  // their stored choices, so turning it on again brings back the same set. Quiet hours and the
  // names switch stay usable. The lines card is left out for someone without lines.
  return (
    <SectionLayout title="Notifications" sub="On this computer. Your phone has its own." wide>
      <Loaded from={read} what="settings" placeholder={null}>
        {({ notifications: notices }) => (
          <Columns>
            <Column>
              <MainSwitchCard notices={notices} change={change} />
              <CardLabel>Tell me about</CardLabel>
              <KindsCard notices={notices} change={change} />
              <Hint icon={<InfoIcon size={16} />}>Calls always ring. To stop them, use Pause my calls.</Hint>
            </Column>
            <Column>
              {lines.length > 0 && <LinesCard lines={lines} notices={notices} change={change} />}
              <PauseLengthCard />
              <QuietHoursCard quiet={notices.quiet} onChange={(quiet) => change({ quiet })} />
              <SettingsSection>
                <SwitchRow
                  label="Show names and message text"
                  description={'Off: notifications only say "New message".'}
                  checked={notices.show_names}
                  onChange={(on) => change({ show_names: on })}
                />
              </SettingsSection>
            </Column>
          </Columns>
        )}
      </Loaded>
    </SectionLayout>
  )
}

function MainSwitchCard({ notices, change }: CardProps) {
  const [testFailed, setTestFailed] = useState(false)
  // A test that resolves with false and one that rejects both count as not shown. A later test
  // that does show takes the error text away again.
  const sendTest = () =>
    window.kivo.computerPrefs.testNotification().then(
      (shown) => setTestFailed(!shown),
      () => setTestFailed(true),
    )
  return (
    <>
      <SettingsSection>
        <SettingsRow
          label="Show notifications"
          control={
            <RowEnd>
              <LinkButton icon={<BellIcon size={14} />} onClick={() => void sendTest()}>
                Send a test
              </LinkButton>
              <Switch
                aria-label="Show notifications"
                checked={notices.enabled}
                onChange={(enabled) => change({ enabled })}
              />
            </RowEnd>
          }
        />
      </SettingsSection>
      <ErrorLine>
        {testFailed &&
          'No notification showed. Check that notifications for Kivo are allowed in your computer’s settings.'}
      </ErrorLine>
    </>
  )
}

/**
 * The rows are built from the keys of `KINDS`, and each key doubles as the name of the preference
 * it reads and writes. `Object.keys` only promises strings, hence the cast.
 */
const KindsCard = ({ notices, change }: CardProps) => (
  <SettingsSection>
    {(Object.keys(KINDS) as SwitchedNotice[]).map((kind) => (
      <SwitchRow
        key={kind}
        label={KINDS[kind][0]}
        description={KINDS[kind][1]}
        checked={notices[kind]}
        disabled={!notices.enabled}
        onChange={(on) => change({ [kind]: on })}
      />
    ))}
    <SettingsRow
      label="Team chat"
      control={
        <Select
          aria-label="Team chat"
          options={TEAM_CHAT_CHOICES}
          popupMatchSelectWidth={false}
          disabled={!notices.enabled}
          value={notices.team_chat}
          onChange={(choice) => change({ team_chat: choice })}
        />
      }
    />
  </SettingsSection>
)

/**
 * The preference lists the lines that are off, so a switch shows the opposite of being listed, and
 * a line added later starts out on. A line without a display name is called "Line", with its
 * number telling it apart for screen readers too.
 */
function LinesCard({ lines, notices, change }: CardProps & { lines: LineRecord[] }) {
  function setLine(lineId: string, on: boolean) {
    // Taking the id out first keeps it from being listed twice. With a and b off, turning b on
    // sends [a], and turning c off sends [a, b, c]. The list is sent whole, so the other ids must
    // be carried along.
    const others = notices.lines_off.filter((id) => id !== lineId)
    change({ lines_off: on ? others : [...others, lineId] })
  }
  return (
    <SettingsSection title="Lines" description="Turn one off to stop its texts and voicemails showing here.">
      {lines.map((line) => (
        <SwitchRow
          key={line.id}
          label={line.display_name || 'Line'}
          description={formatPhone(line.telnyx_number)}
          name={`Notifications for ${line.display_name || formatPhone(line.telnyx_number)}`}
          checked={!notices.lines_off.includes(line.id)}
          disabled={!notices.enabled}
          onChange={(on) => setLine(line.id, on)}
        />
      ))}
    </SettingsSection>
  )
}
